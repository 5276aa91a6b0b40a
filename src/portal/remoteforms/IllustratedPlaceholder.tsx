/*
 * Shows a text and a picture where documents would otherwise stand, and says why there are none. A
 * constant table maps each state to its wording, image and optional button. The component looks up
 * the entry for the state it is given, lays it out, and adds a remark with a support link where
 * the deployment has a URL for one. It holds no state of its own: the loader's illustration comes
 * in as a prop, and a click on the button goes back out through onLoad.
 */
import { observer } from "mobx-react-lite";
import { deployment } from "../../core/settings/deployment";
import { lacksRights } from "../../data/templates/getMergeTemplates";
import { Button, type ButtonProps } from "../../ui/buttons/Button";
import type { Illustration } from "./FormsLoader";

interface Content {
  header: string;
  subHeader: string;
  /** Says the same where no saved filters stand at the left. */
  withoutFilters?: string;
  image: string;
  /**
   * Look and wording only. The component adds the click handler when it renders, so an entry can't
   * bring an action of its own. Without this field no button is drawn.
   */
  button?: ButtonProps;
}

const retry: ButtonProps = { look: "primary", glyph: "arrow-rotate-left", children: "Retry" };

/**
 * Keyed by the whole Illustration union, so a state added there doesn't compile until it has an
 * entry here.
 */
const contents: Record<Illustration, Content> = {
  START_SCREEN: {
    header: "Start your search",
    subHeader:
      "Select a filter from the left-side navigation bar, or refine your search by using the filter options above.",
    withoutFilters: "Refine your search by using the filter options above.",
    image: "portal-search",
    button: { glyph: "arrows-rotate", children: "Load Latest" },
  },
  NO_SEARCH_RESULT: {
    header: "Sorry, we couldn't find any matching results",
    subHeader: "Please try again with a different search or check your spelling.",
    image: "no-search-result",
  },
  NO_LINKED_FORM: {
    header: "Document not available",
    subHeader: "This document has been deleted, or is no longer shared with you.",
    image: "no-search-result",
  },
  NO_EXISTING_FORMS: {
    header: "There is no existing data",
    // A getter, because a plain value would fix the answer of lacksRights when the module loads.
    // It runs when the component destructures the entry, so each rendering asks anew.
    get subHeader() {
      return lacksRights()
        ? "If colleagues see documents here, you have no right to view them yet. An administrator can give you a role for it."
        : "If available, create a form by clicking the button below. If you were invited by a partner, wait until they share data with you.";
    },
    image: "empty-box",
  },
  NO_CONNECTION_ERROR: {
    header: "Lost connection",
    subHeader: "It seems there's a connection issue. Are you connected to the internet?",
    image: "no-connection",
    button: retry,
  },
  ERROR: {
    header: "Error fetching data",
    subHeader: "We're sorry, we couldn't fetch your data. Please try again or contact support.",
    image: "error",
    button: retry,
  },
};

interface PlaceholderProps {
  state: Illustration;
  /** Whether saved filters stand at the left. */
  hasFilters: boolean;
  onLoad(): unknown;
}

/** Stands in place of the documents, and says why there are none. */
export const IllustratedPlaceholder = observer(({ state, hasFilters, onLoad }: PlaceholderProps) => {
  // The default reads subHeader, which must therefore be destructured before it. Entries without
  // their own withoutFilters show the same text either way.
  const { header, subHeader, withoutFilters = subHeader, image, button } = contents[state];
  return (
    <div className="vexo-illustrated-placeholder">
      <h2 className="header">{header}</h2>
      <p className="sub-header">{hasFilters ? subHeader : withoutFilters}</p>
      <img className="illustration" src={`resources/images/illustrations/${image}.svg`} alt="" />
      {button && <Button {...button} className="action-button" onClick={onLoad} />}
      {deployment.supportUrl && <Remark isStart={state === "START_SCREEN"} />}
    </div>
  );
});

function Remark({ isStart }: { isStart: boolean }) {
  return (
    <p className="remark">
      {isStart
        ? "Not sure how to get started? Our "
        : "If you need further assistance, feel free to contact our "}
      <a href={deployment.supportUrl} target="_blank" rel="noreferrer">
        Support Team
      </a>
      {isStart ? " is here to help!" : "."}
    </p>
  );
}
