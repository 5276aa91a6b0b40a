import type { EmbeddedUser } from "../store/CurrentUserSlice";
import { selectCurrentUser } from "../store/selectors";
import { store } from "../store/store";
import type { LocalStorageService } from "./LocalStorageService";

/** Where the main layer keeps the user of this device. */
const STORED_USER = "User-1";

/** Who is signed in, as the main layer tells it. */
export class CurrentUserService {
  readonly #localStorage: LocalStorageService;

  constructor(localStorage: LocalStorageService) {
    this.#localStorage = localStorage;
    this.ensureUserIsLoaded();
  }

  ensureUserIsLoaded(): void {
    if (!selectCurrentUser(store)) this.loadUserFromLocalStorage();
  }

  loadUserFromLocalStorage(): void {
    const stored = this.#localStorage.getItem(STORED_USER);
    store.currentUser.setUser(typeof stored === "object" ? (stored as EmbeddedUser) : undefined);
  }

  setUser(user: EmbeddedUser): void {
    store.currentUser.setUser(user);
  }
}
