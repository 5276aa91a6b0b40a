import { createLocalJWKSet, createRemoteJWKSet, exportJWK, generateKeyPair, jwtVerify, SignJWT } from "jose";

/** Returns the e-mail address of an ID token's user, and rejects a token that wasn't made for this application. */
export type CheckIdToken = (idToken: string) => Promise<string>;

/** The directory named in the settings. Without one nobody can sign in this way. */
export function configuredDirectory(): CheckIdToken {
  const { MICROSOFT_DIRECTORY_ID: directoryId, MICROSOFT_CLIENT_ID: clientId } = process.env;
  if (directoryId && clientId) return microsoftDirectory(directoryId, clientId);
  return () => Promise.reject(new Error("Sign-in with Microsoft isn't set up."));
}

/** Checks tokens of one Microsoft directory. Others could put any address into theirs. */
function microsoftDirectory(directoryId: string, clientId: string): CheckIdToken {
  const authority = `https://login.microsoftonline.com/${directoryId}`;
  const keys = createRemoteJWKSet(new URL(`${authority}/discovery/v2.0/keys`));
  return async (idToken) => {
    const { payload } = await jwtVerify(idToken, keys, { issuer: `${authority}/v2.0`, audience: clientId });
    return String(payload.email ?? payload.preferred_username);
  };
}

/** Stands in for the directory in tests: signs tokens for any user and checks them the same way. */
export async function standInDirectory() {
  const claims = { issuer: "stand-in", audience: "vexo" };
  const { publicKey, privateKey } = await generateKeyPair("RS256");
  const keys = createLocalJWKSet({ keys: [await exportJWK(publicKey)] });
  const check: CheckIdToken = async (idToken) =>
    String((await jwtVerify(idToken, keys, claims)).payload.email);
  const sign = (email: string) =>
    new SignJWT({ email })
      .setProtectedHeader({ alg: "RS256" })
      .setIssuer(claims.issuer)
      .setAudience(claims.audience)
      .setExpirationTime("1h")
      .sign(privateKey);
  return { check, sign };
}
