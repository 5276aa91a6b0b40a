/*
 * Lets users edit their own settings and puts the saved values to use at once. The record is
 * loaded after the login and wrapped in a model that the form edits. Saving uploads a new photo
 * first, then the record, then refreshes the copy on the device, the running app and the lists of
 * colleagues.
 */
import { observableRef } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { record } from "../../base/records/record";
import { loaded } from "../../base/records/records";
import { dataURLToBlob } from "../../base/transfer/files";
import { naming } from "../../base/transfer/http";
import { app } from "../../core/app";
import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { storedUser } from "../../core/session/storedUser";
import { apiStorage } from "../../data/apiStorage";
import { ManageUser } from "../../data/users/ManageUser";
import { UserProfiles } from "../../data/users/UserProfiles";
import { FieldForm } from "../../ui/fields/FieldForm";
import { type AnyController, EditController } from "../../ui/screens";
import { UserModel } from "./UserModel";

/**
 * These fields are copied to the stored user after a save. The constant type lets TypeScript check
 * each name against the user's record.
 */
const keptOnDevice = [
  "name",
  "photoUrl",
  "country",
  "locale",
  "notificationReminderDelay",
  "enableCodeScan",
  "decimalSeparator",
  "thousandSeparator",
  "saveToPhotoAlbum",
] as const;

/** One's own record travels whole. */
class OwnUser extends record({}, { update: "all" }, ManageUser) {}

/** Users change their own settings, which count at once. */
export class UserController extends EditController {
  readonly form = new FieldForm();
  /** Missing until they are loaded. */
  @observableRef accessor settings: UserModel | undefined;

  /**
   * Loading can't be awaited here, so its failure is handled here as well: it is reported, and the
   * window ends. An empty failure is the exception.
   */
  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    this.#load().catch((failure) => {
      if (!failure) return; // the user didn't sign in, and may close the window
      reportFailure(failure);
      this.end();
    });
  }

  /**
   * Flushing comes first, so that input which a field still holds back counts as an edit. Before
   * the settings are loaded there is nothing to lose.
   */
  override hasUnsaved(): boolean {
    this.form.flush();
    return Boolean(this.settings?.isEdited);
  }

  save = async () => {
    const user = this.settings?.user;
    if (!user || !this.form.validate()) return;
    // The photo goes first because the whole record is sent, and it should carry the photo's
    // address instead of its data. If just the second step fails, a new attempt finds the address
    // in place and skips the upload.
    if (await this.attempt(() => savePhoto(user).then(() => saveData(user)), this.savingText)) this.end();
  };

  /**
   * The path needs the user's id, which is read after the login. Closing the window aborts the
   * request.
   */
  async #load(): Promise<void> {
    await Account.ensureLogin();
    const data = await Request.get<Record<string, unknown>>({
      url: pathOf(Account.getUser()?.userId),
      accepts: naming("userId"),
      signal: this.ended,
    });
    this.settings = new UserModel(loaded(OwnUser, data));
  }
}

/**
 * A newly chosen photo is a "data:" URL. One that starts with "https:" is on a server already, and
 * nothing is uploaded.
 */
async function savePhoto(user: ManageUser): Promise<void> {
  if (!user.photoUrl?.startsWith("data:")) return;
  const picture = dataURLToBlob(user.photoUrl);
  const photoUrl = await Request.put<string>({
    url: `${pathOf(user.userId)}/photo`,
    rawData: picture,
    headers: { "Content-Type": picture.type },
    // The answer replaces the photo's data in the record, so anything but a web address is
    // refused.
    accepts: (address) => typeof address === "string" && /^https?:/.test(address),
  });
  user.set({ photoUrl });
}

async function saveData(user: ManageUser): Promise<void> {
  // The path names the user already, so the storage must not append the id again.
  const storage = apiStorage<ManageUser>(pathOf(user.userId), { idInPath: false });
  await Account.whileSignedIn({}, () => storage.update(user));
  if (Account.getUser()?.userId !== user.userId) return; // another tab has signed somebody else in
  // The copy on the device changes after the server has taken the record, so a refused save leaves
  // it alone.
  storedUser.change(Object.fromEntries(keptOnDevice.map((name) => [name, user[name]])));
  app.fire("usersettingschange");
  // The reload isn't awaited: the window may close meanwhile, and a failure is reported without
  // making the save fail.
  reloadProfiles().catch(reportFailure);
}

/** The lists of colleagues hold the user's name and photo, too. */
async function reloadProfiles(): Promise<void> {
  const layer = await ZaduVoz.getAppService();
  // A list of profiles that was never loaded has nothing outdated to replace. Its false simply
  // passes through Promise.all.
  await Promise.all([
    UserProfiles.isLoaded && UserProfiles.load(),
    layer.getTenantUserService().loadUserProfiles(true),
  ]);
}

/**
 * Encoding keeps the id within one segment of the path: "a/b" becomes "a%2Fb".
 */
function pathOf(userId = ""): string {
  return `user/${encodeURIComponent(userId)}/settings`;
}
