import { flag, text } from "../base/records/fields";
import { record } from "../base/records/record";
import { create } from "./Component";
import type { Field } from "./fields/Field";
import { textColumn } from "./grid/columns/kinds/textColumn";
import type { AnyController } from "./screens";

class Tag extends record({ name: text(""), lockForm: flag(false) }) {}
type TextFieldProps = Parameters<typeof Field<"textfield">>[0];

/** What is misspelled in a window must not compile. Never run: a slip that passes fails the type check. */
export const slips = (tag: Tag, screen: AnyController) => [
  // @ts-expect-error no such setting
  { type: "textfield", allowBlnak: true } satisfies TextFieldProps,
  // @ts-expect-error not a flag
  { type: "textfield", allowBlank: 5 } satisfies TextFieldProps,
  // @ts-expect-error no such setting
  create("textfield", { allowBlnak: true }),
  // @ts-expect-error no such event
  create("textfield").on("chnage", () => undefined),
  // @ts-expect-error no such field
  tag.set({ nmae: "x" }),
  // @ts-expect-error not a flag
  tag.set({ lockForm: "yes" }),
  // @ts-expect-error no such field
  textColumn<Tag>({ dataIndex: "nmae" }),
  // @ts-expect-error no such setting
  textColumn<Tag>({ dataIndex: "name", editor: { allowBlnak: false } }),
  // @ts-expect-error no such value
  screen.inherited("isSmalScreen"),
];
