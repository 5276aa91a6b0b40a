/*
 * Builds each vault anew on a key file in a temporary folder, so only that file carries the key
 * over.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { Vault } from "./Vault.ts";

test("a sealed secret opens after a restart, and with its own key only", () => {
  const folder = mkdtempSync(join(tmpdir(), "vexo-vault-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const sealed = new Vault(join(folder, "key")).seal("pässword");
  expect(new Vault(join(folder, "key")).open(sealed)).toBe("pässword");
  // No such file exists yet, so this vault makes another random key, and `final()` rejects the
  // tag.
  expect(() => new Vault(join(folder, "other")).open(sealed)).toThrow();
});
