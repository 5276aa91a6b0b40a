import { observable } from "mobx";
import type { CurrentUser } from "../core/session/CurrentUser";
import { Forms } from "../data/documents/Forms";
import { phoneShell } from "../platform/phoneShell";
import type { SettingsMenuKey } from "../tasks/screens";
import { RecordMark } from "../ui/grid/RecordMark";
import { ActiveCard } from "../ui/layouts/ActiveCard";

declare module "../ui/screens/ViewController" {
  interface Inherited
    extends Pick<
      PortalModel,
      | "editMode"
      | "isInboxShown"
      | "refreshRemoteForms"
      | "localBookmark"
      | "activeTab"
      | "activeMenuItem"
      | "tabGuards"
      | "codeScanVisible"
    > {}
}

/** What the portal's tabs and menus share. */
export class PortalModel {
  readonly tabs = new ActiveCard("vexo-portal-remoteforms");
  /** By a tab's alias, the check whether the tab may be left. The check may ask the user. */
  readonly tabGuards = new Map<string, () => Promise<boolean>>();
  /** Templates are being managed. */
  @observable accessor editMode = false;
  /** The list of the server's documents is out of date: it loads anew when it is next shown. */
  @observable accessor refreshRemoteForms = false;
  /** Points at the device's document that the user has just come back from. */
  readonly localBookmark = new RecordMark();
  /** The page of the settings tab. */
  @observable accessor activeMenuItem: SettingsMenuKey = "TASK_TYPES_SETTINGS";
  @observable accessor isInboxShown = false;

  constructor(private readonly user: () => CurrentUser | undefined) {
    this.tabs.mayLeave = this.mayLeaveTab;
  }

  mayLeaveTab = async (): Promise<boolean> => this.tabGuards.get(this.activeTab ?? "")?.() ?? true;

  /** The alias of the tab that is shown. */
  get activeTab(): string | undefined {
    return this.tabs.id;
  }

  get localFormsCount(): number {
    return Forms.records.length;
  }

  get codeScanVisible(): boolean {
    return Boolean(this.user()?.enableCodeScan && phoneShell());
  }
}
