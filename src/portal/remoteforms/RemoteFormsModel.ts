import { action, computed, observable, observableRef } from "mobx";
import { viewState } from "../../base/page/viewState";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { Templates } from "../../data/templates/Templates";
import { SearchState, type SearchValues } from "./SearchState";

declare module "../../ui/screens/ViewController" {
  interface Inherited extends Pick<RemoteFormsModel, "populateSourceForm"> {}
}

type ViewFlags = Pick<
  RemoteFormsModel,
  | "filterVisible"
  | "prefilterVisible"
  | "prefilterExpanded"
  | "mapVisible"
  | "formViewType"
  | "bookmark"
  | "expandedFormId"
>;

/** The search of the documents browser, and what of it is shown. The device remembers both. */
export class RemoteFormsModel {
  readonly search = new SearchState();
  /** The two bars of filters under the search field. */
  @observable accessor filterVisible = false;
  /** The panel of saved filters, and whether it shows their names and counts. */
  @observable accessor prefilterVisible = false;
  @observable accessor prefilterExpanded = false;
  @observable accessor mapVisible = false;
  @observable accessor formViewType: "grid" | "tiles" = "grid";
  /** The id of the document that was opened last. */
  @observable accessor bookmark: string | undefined;
  /** The id of the document whose related documents are shown. */
  @observable accessor expandedFormId: string | false = false;
  /** What "Copy To Clipboard" has chosen. */
  @observableRef accessor populateSourceForm: FormIO | undefined;

  constructor(until: AbortSignal) {
    viewState.keep<SearchValues & ViewFlags>(
      "rf",
      () => ({ ...this.search.values, ...flagsOf(this) }),
      (saved) => {
        this.search.restore(saved);
        this.set(flagsOf({ ...flagsOf(this), ...saved }));
      },
      until,
    );
  }

  @computed get newFormAvailable(): boolean {
    return Templates.records.some(({ hidden }) => !hidden);
  }

  @action
  set(flags: Partial<ViewFlags>): void {
    Object.assign(this, flags);
  }
}

function flagsOf(from: ViewFlags): ViewFlags {
  const { filterVisible, prefilterVisible, prefilterExpanded, mapVisible } = from;
  const { formViewType, bookmark, expandedFormId } = from;
  return {
    filterVisible,
    prefilterVisible,
    prefilterExpanded,
    mapVisible,
    formViewType,
    bookmark,
    expandedFormId,
  };
}
