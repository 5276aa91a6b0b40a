import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import type { AnyController, ViewController } from "./ViewController";

export interface ViewOptions {
  /** Closing only hides the window: its opener finds it again as it was, with the new inputs. */
  keep?: boolean;
  /** Opening it while it is open shows the one that is there. */
  single?: boolean;
}

/** What the directory names: makes a screen's controller, and draws it. */
export interface View<Inputs, Answer> extends ViewOptions {
  create(inputs: Inputs, parent?: AnyController): ViewController<Inputs, Answer>;
  Draw(props: { controller: ViewController<Inputs, Answer> }): ReactNode;
}

/** A screen: the controller that acts, and the function that draws it. */
export function view<Inputs, Answer, C extends ViewController<Inputs, Answer>>(
  Controller: new (inputs: Inputs, parent?: AnyController) => C & ViewController<Inputs, Answer>,
  draw: (controller: C) => ReactNode,
  options: ViewOptions = {},
): View<Inputs, Answer> {
  return {
    ...options,
    create: (inputs, parent) => new Controller(inputs, parent),
    Draw: observer(({ controller }: { controller: ViewController<Inputs, Answer> }) => draw(controller as C)),
  };
}
