import { compareShallow, reaction } from "mobx";
import { countries } from "../../base/reference/countries";
import { Account } from "../../core/session/Account";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { type AnyController, ViewController } from "../../ui/screens";
import type { MapLink } from "../remoteforms/MapLink";
import { MapPanel } from "./MapPanel";
import type { MultiPointsView } from "./MultiPointsView";

export type MapInputs = Pick<
  MapLink,
  "licenseKey" | "mapStore" | "filter" | "highlightMap" | "onMapLoad" | "onPinClick"
>;

/** Up to this zoom level, pins that lie close together become one badge. */
const LAST_CLUSTERED_ZOOM = 6;

/** The map beside the list: the listed documents, or the ticked ones, with the highlighted one selected. */
export class RemoteFormsMapController extends ViewController<MapInputs> {
  readonly panel = new MapPanel<FormIO>({
    mask: this.mask,
    country: usersCountry(),
    onViewCreated: (view, until) => this.#listen(view, until),
    onSelection: (form) => {
      this.inputs.highlightMap = form;
    },
  });

  constructor(inputs: MapInputs, parent?: AnyController) {
    super(inputs, parent);
    const { panel, ended } = this;
    const refresh = () => panel.view?.refresh();
    const options = { signal: ended, fireImmediately: true };
    reaction(
      () => this.#shown.map((form) => ({ form, location: form.location })),
      () => panel.setRecords(this.#shown),
      options,
    );
    reaction(
      () => inputs.highlightMap,
      (form) => panel.setSelection(form),
      options,
    );
    // Another choice of documents fits the map to them, also when it only leaves some out.
    reaction(() => inputs.filter, refresh, { signal: ended, equals: compareShallow });
    FormsRemote.events.on("load", refresh, ended);
  }

  get #shown(): readonly FormIO[] {
    const { mapStore, filter } = this.inputs;
    const ticked = new Set(filter.map(({ formId }) => formId));
    return mapStore.filter(({ formId }) => !ticked.size || ticked.has(formId));
  }

  #listen(view: MultiPointsView<FormIO>, until: AbortSignal): void {
    const { inputs } = this;
    const { events } = view;
    events.on("mapload", (success) => inputs.onMapLoad(success), until);
    events.on("itemclick", (clicked) => inputs.onPinClick([clicked].flat()[0]), until);
    events.on("itemdblclick", (forms) => view.doEnsureVisible(forms, { fit: true }), until);
    events.on("zoomchange", (zoom) => this.#onZoomChange(view, zoom), until);
  }

  #onZoomChange(view: MultiPointsView<FormIO>, zoom: number): void {
    const isClustered = zoom <= LAST_CLUSTERED_ZOOM;
    view.setClusteringEnabled(isClustered);
    view.setPinsAsClusters(isClustered);
  }
}

/** Profiles hold a country's code, older ones its name. */
function usersCountry(): string | undefined {
  const country = Account.getUser()?.country?.toUpperCase();
  return country && (countries[country] ?? country);
}
