/** What is true of all columns whose cells stand for their rows, such as numbers and ticks. */
export const rowHeader = {
  isRowHeader: true,
  align: "center",
  locked: true,
  sortable: false,
  resizable: false,
  hideable: false,
  filter: false,
  ignoreExport: true,
} as const;
