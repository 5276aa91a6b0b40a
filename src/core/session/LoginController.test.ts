/*
 * Runs the LoginController without its window, against the real session object with single methods
 * replaced by spies. The tests type through the change handlers, let the server refuse, and then
 * read the errors and flags that the form would show. Stored user, session events and deployment
 * settings are shared by the tests; beforeEach renews the stored user and the recorded calls,
 * nothing else.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { handleErrorsWith } from "../../base/events/raise";
import { RequestError } from "../../base/transfer/http";
import { UI } from "../../ui/UI";
import { app } from "../app";
import { ZaduVoz } from "../embedding/ZaduVoz";
import { deployment } from "../settings/deployment";
import { Account } from "./Account";
import { LoginController } from "./LoginController";
import { storedUser } from "./storedUser";

const signIn = vi.spyOn(Account, "login");
const ghostMsg = vi.spyOn(UI, "ghostMsg").mockReturnValue();
handleErrorsWith(vi.fn());

beforeEach(() => {
  vi.clearAllMocks();
  // The tenantId lets the constructor allow offline work. No usesAD is given, since with it the
  // constructor would start a Microsoft sign-in by itself.
  storedUser.replace({ userName: "minh@vexo.example", tenantId: "T1", userId: "U1" });
});

/**
 * Makes the next Account.login fail. It has to be a RequestError: the controller passes over other
 * errors and reads the status and the text of this one.
 */
function refuse(status: number, responseText = ""): void {
  const answer = { status, statusText: "", responseText, contentType: "", headers: new Headers() };
  signIn.mockRejectedValueOnce(new RequestError(answer, { url: "" }));
}

test("who is known may also work offline, whatever is typed", () => {
  const login = new LoginController(undefined);
  expect(login).toMatchObject({ userName: "minh@vexo.example", isClosable: true });
  login.onPasswordChange("secret");
  login.onUserNameChange("minh@vexo.exampl");
  // One letter less is another name, so the password typed for the first is dropped. Whether the
  // window can be closed was settled by the stored user at construction.
  expect(login).toMatchObject({ isClosable: true, password: "" });
  expect(Account.getUser()?.userId).toBe("U1");
});

test("only an email and a password are sent; a refusal is shown where it can be mended", async () => {
  const login = new LoginController(undefined);
  login.onUserNameChange("minh");
  await login.login();
  expect(signIn).not.toHaveBeenCalled();
  expect(login.userNameErrors).toEqual(["This is not an email address."]);
  expect(login.passwordErrors).toEqual(["Please enter your password."]);

  // The name goes first, because changing it empties the password.
  login.onUserNameChange("minh@vexo.example");
  login.onPasswordChange("wrong");
  refuse(401);
  await login.login();
  expect(login).toMatchObject({
    isRefused: true,
    password: "",
    passwordErrors: ["Wrong email or password."],
  });

  login.onPasswordChange("right");
  // Status 400 alone doesn't set ADOnly; the answer's text must also mention Microsoft. Another
  // user name lifts it again.
  refuse(400, '{"message":"This account signs in with Microsoft."}');
  await login.login();
  expect(login.ADOnly).toBe(true);
  login.onUserNameChange("ingrid@vexo.example");
  expect(login.ADOnly).toBe(false);
});

test("the window goes with the next sign-in, wherever it comes from", async () => {
  const login = new LoginController(undefined);
  // No login() of this controller is involved; it listens for the event from its construction on.
  app.fire("login");
  await vi.waitFor(() => expect(login.ended.aborted).toBe(true));
  expect(login.answer).toBe(true);
});

test("a password is reset by email only", async () => {
  const reset = vi.spyOn(Account, "resetPassword").mockResolvedValue();
  const login = new LoginController(undefined);
  await login.resetPassword();
  expect(reset).toHaveBeenCalledWith("minh@vexo.example");
  expect(ghostMsg).toHaveBeenLastCalledWith("We will send an email.");
  login.onUserNameChange("minh");
  await login.resetPassword();
  // Still the one call from above: what is no address gets a message and no request.
  expect(reset).toHaveBeenCalledOnce();
  expect(ghostMsg).toHaveBeenLastCalledWith("Enter valid email.<br>输入有效的电子邮件。");
});

test("a press on the Microsoft button is answered when its code hasn't loaded, too", async () => {
  // Without a client ID, loginAD() would stop one check earlier, with another message. beforeEach
  // doesn't undo this setting, so a test added below would start with it.
  Object.assign(deployment, { microsoftClientId: "vexo" });
  await expect(ZaduVoz.load(() => Promise.reject(new Error("no such file")))).rejects.toThrow();
  await new LoginController(undefined).loginAD();
  expect(ghostMsg).toHaveBeenCalledWith(expect.stringContaining("could not be loaded"));
});
