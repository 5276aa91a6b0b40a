import type { Settings } from "../../ui/Component";

/** A component of the page that is being designed, as the designer keeps it. */
export interface DesignNode {
  readonly itemId: string;
  /** Its part of the data key, when it has data. */
  readonly ownKey?: string;
  /** The component's settings; `layout_type` is how a container places its children. */
  readonly configs: Readonly<Settings>;
  readonly parent?: DesignNode;
  readonly previousSibling?: DesignNode;
  readonly children: readonly DesignNode[];
  /** Changes some of its settings. */
  configure(changes: Readonly<Settings>): void;
}

/** The designer's tree of the page in view. Its root is the page. */
export interface DesignTree {
  readonly root: DesignNode;
  nodeOf(itemId: string | undefined): DesignNode | undefined;
  remove(nodes: DesignNode | readonly DesignNode[]): void;
  /** Markup that names the results which go wrong once these nodes are removed; "" where none does. */
  warningWithout(nodes: readonly DesignNode[]): string;
}

declare module "../../ui/screens/ViewController" {
  interface Inherited {
    inspector: DesignTree;
  }
}
