import { Emitter } from "../base/events/Emitter";
import type { Answer, RequestOptions } from "../base/transfer/http";
import type { CurrentUser } from "./session/CurrentUser";

/**
 * What the parts of the application tell each other. A folder adds its own events where it fires them:
 * `declare module "../core/app" { interface AppEvents { … } }`.
 */
export interface AppEvents {
  login: [];
  logout: [];
  /** The user's data have been read anew: after signing in or out, and at start. */
  userchange: [signedIn: boolean, user: CurrentUser];
  /** The device holds new settings of the user or the company. */
  usersettingschange: [];
  /** Another tab has saved new settings of the same user, or of the company. */
  userchangeelsewhere: [user: CurrentUser];
  /** The embedded layer has forgotten all that it was told, also of what the device keeps. */
  layerreset: [];
  /** No Microsoft sign-in by page redirect is under way any more. */
  "login-redirects-completed": [];
  /** A listener that answers false keeps the phone application open. */
  backbutton: [];
  orientationchange: [];
  /** A request to the server has succeeded: whatever gave up on it can try again. */
  serveranswer: [];
  /** The same for those who only wait: as long as anybody listens, the server is asked now and then. */
  serverback: [];
  /** A listener that answers false keeps a failed request from being reported. */
  beforerequestexception: [answer: Answer, options: RequestOptions];
}

/** The application's events. */
export const app = new Emitter<AppEvents>();
