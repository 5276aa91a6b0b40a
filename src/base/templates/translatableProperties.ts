/** The settings of components that hold text for people to read. */
export const translatableProperties: readonly string[] = [
  "caption",
  "fieldLabel",
  "boxLabel",
  "text",
  "emptyText",
  "value",
  "title",
];
