/*
 * Describes the columns of the partner grid and turns stored values into their texts. The tree is
 * passed in besides the records because the name column looks up a row's children to count them.
 * The helpers at the end format tiers, counts, lists of texts and check marks; the details panel
 * uses tierText as well, so both places word a tier alike.
 */
import type { TreeCollection } from "../../base/records/TreeCollection";
import type { ManagePartner } from "../../data/partners/ManagePartner";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { dateColumn } from "../../ui/grid/columns/kinds/dateColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { Sign } from "../../ui/grid/view/Sign";
import { categoryText } from "../wizard/choices";

type Column = ColumnSettings<ManagePartner>;

export function partnerColumns(tree: TreeCollection<ManagePartner>): Column[] {
  return [
    textColumn({ text: "Partner Id", dataIndex: "clientId", width: 220, hidden: true }),
    textColumn({
      text: "Organization Name",
      dataIndex: "name",
      tree: true,
      flex: 1,
      minWidth: 360,
      hideable: false,
      // Only a row with children gets a count behind its name, and the warning appears only for a
      // disabled account.
      render: (name: string, partner) => (
        <>
          {name}
          {partner.disabled && <span className="partner-warning"> (account disabled)</span>}
          {!tree.isLeaf(partner) && <i className="partner-count"> {countOf(tree.childrenOf(partner))}</i>}
        </>
      ),
    }),
    textColumn({ text: "Short Name", dataIndex: "shortName", width: 120 }),
    textColumn({ text: "Code", dataIndex: "codeName", width: 90 }),
    textColumn({ text: "Labels", dataIndex: "labels", width: 160, toText: joined }),
    textColumn({ text: "Tier", dataIndex: "tier", width: 70, filter: "list", toText: tierText }),
    textColumn({ text: "Country", dataIndex: "country", width: 130 }),
    textColumn({ text: "Category", dataIndex: "category", width: 130, filter: "list", toText: categoryText }),
    textColumn({
      text: "Default Match Values",
      dataIndex: "defaultTemplateMatches",
      width: 180,
      hidden: true,
      cellWrap: true,
      toText: joined,
    }),
    markColumn({ text: "Active", dataIndex: "active" }),
    markColumn({
      text: "Connected",
      id: "connectionDisabled",
      // The stored flag says the opposite of the heading, so it is turned round: a partner whose
      // connectionDisabled is false or missing gets the check mark.
      value: (partner) => !partner.connectionDisabled,
      width: 100,
      hidden: true,
    }),
    dateColumn({ text: "Connected At", dataIndex: "connectedAt", width: 120 }),
    dateColumn({ text: "First Upload At", dataIndex: "firstUploadAt", width: 130, hidden: true }),
    dateColumn({ text: "Billing Start", dataIndex: "billingStart", width: 120, hidden: true }),
  ];
}

/**
 * A tier of 2 gives "Tier 2"; a missing, zero or negative one gives an empty text.
 */
export function tierText(tier: number | undefined): string {
  return tier && tier > 0 ? `Tier ${tier}` : "";
}

/**
 * For three partners, two of them active, the result is "(2 active partners, 3 total)". The total
 * includes the inactive ones.
 */
function countOf(partners: readonly ManagePartner[]): string {
  const active = partners.filter((partner) => partner.active).length;
  return `(${active} active partner${active > 1 ? "s" : ""}, ${partners.length} total)`;
}

/**
 * The default value covers a record without the field, where join would otherwise fail on
 * undefined.
 */
function joined(texts: readonly string[] = []): string {
  return texts.join(", ");
}

/**
 * The settings are spread last, so a column can override each default: "Connected" gets its own
 * width of 100, while "Active" keeps 70.
 */
function markColumn(settings: Column): Column {
  // A value that is false or undefined is returned as it is, and JSX renders nothing for it, so
  // the cell stays blank.
  const render = (isSet: boolean) =>
    isSet && (
      <span role="img" aria-label="Yes">
        <Sign code="check" />
      </span>
    );
  return { width: 70, align: "center", filter: "boolean", render, ...settings };
}
