/*
 * Builds a collection of made-up reports of any length for trying out grids. The values follow
 * from the id alone, so the same count gives the same rows again.
 */
import { Collection } from "../../../src/base/records/Collection";
import { date, flag, int, number, text } from "../../../src/base/records/fields";
import { record } from "../../../src/base/records/record";

export class Report extends record({
  id: int(),
  title: text(""),
  template: text(""),
  owner: text(""),
  status: text("Draft"),
  created: date(),
  pieces: number(0),
  defects: number(0),
  isApproved: flag(false),
  color: text("#788EF5"),
  remarks: text(""),
}) {}

const templates = ["Final inspection", "Laboratory test", "Supplier audit", "Incoming goods"];
const owners = ["Maria Keller", "Tom Okafor", "Li Wei", "Ana Souza", "Jonas Berg"];
const places = ["Zurich", "Porto", "Shenzhen", "Nairobi", "Lima", "Oslo", "Hanoi"];
const colors = ["#788EF5", "#00BD5B", "#F57C00", "#ED333A"];
const remarks = [
  "",
  "Two cartons were wet. The supplier has been told, and sends new ones.",
  "Measured twice",
  "Photos follow.",
];

/**
 * Objects with a `t`, the form in which the fields of these pages take their items.
 */
export const statuses = ["Draft", "Sent", "Approved", "Refused"].map((t) => ({ t }));

/**
 * The factors differ so that the columns don't repeat in step. Report 1 is "Porto 8919", a sent
 * "Laboratory test" of 2 February 2026 with 77 pieces and 4 defects. Days end at 28, so the date
 * exists in each month.
 */
export function reports(count: number): Collection<Report> {
  const collection = new Collection(Report);
  collection.loadData(
    Array.from({ length: count }, (_, id) => ({
      id,
      title: `${places[id % places.length]} ${1000 + ((id * 7919) % 9000)}`,
      template: templates[id % templates.length],
      owner: owners[(id * 3) % owners.length],
      status: statuses[(id * 5) % 4].t,
      created: new Date(2026, id % 12, 1 + (id % 28)).toISOString(),
      pieces: 40 + ((id * 37) % 900),
      defects: (id * 13) % 9,
      isApproved: id % 3 === 0,
      color: colors[id % colors.length],
      remarks: remarks[(id * 7) % remarks.length],
    })),
  );
  return collection;
}
