import type { PageComponent } from "./PageComponent";

export interface RadioButton {
  key?: string;
  /** What the group stores when it is chosen. Without a name, only the button itself stores that. */
  name: unknown;
  /** It may hold markup. */
  label: unknown;
}

/** The buttons of a radio group; nothing for any other component. */
export function radioButtons({ xtype, items = [] }: PageComponent): RadioButton[] | undefined {
  if (xtype !== "radiogroup") return undefined;
  return items.map((button) => ({ key: button.key, name: nameOfButton(button), label: button.boxLabel }));
}

export function nameOfButton({ keyName, inputValue }: { keyName?: unknown; inputValue?: unknown }): unknown {
  return keyName ?? (inputValue === true ? undefined : inputValue);
}
