import { observable } from "mobx";
import { translatableProperties } from "../../base/templates/translatableProperties";
import { deployment } from "./deployment";

/** What the designer knows of a type of node. */
export interface NodeDescription {
  /** The type's name in the toolbox and the tree. */
  text: string;
  /** The types that may hold it. */
  allowParents: string[];
  /** The properties offered, with their defaults; null offers one without a value. */
  configs: Record<string, unknown>;
  /** Whether the node stores data under a key. */
  hasKey: boolean;
  leaf?: boolean;
  expanded?: boolean;
  expandable?: boolean;
  /** Its key is not added to the data keys of its children. */
  shallow?: boolean;
  /** Where it holds its children, when not under "items". */
  childProperty?: string;
  /** For a property's values, the further properties that each of them needs. */
  dependentConfigs?: Record<string, [value: string, properties: string[]][]>;
}

/** Layout properties that the designer offers, each with its default. */
type PropertyGroup = Readonly<Record<string, null>>;

class Settings {
  readonly originUrl = deployment.originUrl;
  readonly apiUrl = deployment.apiUrl;
  readonly krylUrl = deployment.krylUrl;

  /** JPEG quality in percent of every picture that is encoded here. */
  readonly photoQuality = 50;
  /** In pixels, for photos of fields that set no length of their own. */
  readonly photoLongEdge = 1000;

  /** The signed-in user's language. */
  @observable accessor locale: string | null = null;
  /** Whether photos taken are also put into the device's album. */
  @observable accessor saveToPhotoAlbum = false;

  readonly translatableProperties = translatableProperties;

  /** The node types that hold ordinary nodes. */
  readonly containers: readonly string[] = [
    "page",
    "documentheader",
    "documentfooter",
    "container",
    "panel",
    "fieldset",
    "dynamicpanel",
  ];

  readonly isBox: PropertyGroup = {
    layout_padding: null,
    layout_align: null,
    layout_pack: null,
    defaults_margin: null,
  };
  readonly isGrid: PropertyGroup = {
    layout_padding: null,
    layout_columns: null,
    layout_gap: null,
    layout_justifyContent: null,
    layout_minColWidth: null,
    layout_maxColWidth: null,
  };
  readonly isTable: PropertyGroup = {
    padding: null,
    layout_columns: null,
    layout_pack: null,
    defaults_margin: null,
  };
  readonly parentIsAbsolute: PropertyGroup = { x: null, y: null };
  readonly parentIsBox: PropertyGroup = { flex: null, margin: null };
  readonly parentIsGrid: PropertyGroup = { colspan: null };
  readonly parentIsTable: PropertyGroup = { colspan: null, rowspan: null, margin: null };

  /** The node types of a template's pages, by their aliases. */
  readonly nodes: Record<string, NodeDescription> = {};
}

/** The application's settings. */
export const Config = new Settings();
