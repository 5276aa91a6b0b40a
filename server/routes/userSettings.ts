/*
 * Lets users read and change their own settings and photo, and serves that photo to the people who
 * work with them. The settings routes and the upload go through self, which refuses any id but the
 * caller's. One schema decides which members are accepted, stored and sent back. A photo is kept
 * as a file, and the user record holds a path ending in the file's id, from which photoOf finds
 * the file again.
 */
import { Type } from "typebox";
import { changeUser } from "../admin/itemsInFilters.ts";
import { Refusal } from "../base/Refusal.ts";
import { count, flag, MEGABYTE, object, raw, takes, text } from "../base/schemas.ts";
import { resizePicture } from "../files/resizePicture.ts";
import { sendFile } from "../files/sendFile.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import { jsonText } from "../http/jsonText.ts";
import { onTopOf } from "../http/onTopOf.ts";
import type { Server } from "../http/Server.ts";
import { nextUserChange } from "../lists/populate.ts";
import type { Item } from "../records/Item.ts";
import type { User } from "../records/records.ts";
import { partnersOf, tenantsOf } from "../session/profileOf.ts";

/**
 * Exactly one character that is no digit: "," passes, "5" and ",," don't.
 */
const separator = Type.String({ pattern: "^\\D$" });

/** What users choose for themselves. */
export const userChoices = {
  country: text,
  locale: text,
  decimalSeparator: separator,
  thousandSeparator: separator,
  notificationReminderDelay: count,
  enableCodeScan: flag,
  saveToPhotoAlbum: flag,
};
/** All that users change about themselves. The rest of the record that they send, their roles too, is passed over. */
const sentSettings = object({ name: Type.String({ pattern: "\\S" }) }, userChoices);
/**
 * Taken from the schema, so a choice added to userChoices is accepted, stored and returned without
 * another change in these routes.
 */
const ownMembers = Object.keys(sentSettings.properties);
const photoLimits = { w: 256, h: 256, crop: false };

/** Everybody's own settings and photo. */
export async function userSettingRoutes(app: Api, { store, files }: Server): Promise<void> {
  app.get("/user/:userId/settings", async (request) => settingsOf(self(request), request));

  app.put("/user/:userId/settings", takes(sentSettings), async (request) => {
    const user = self(request);
    const sent = onTopOf(ownMembersOf(user), request.body);
    // The defaults serve the comparison only and aren't stored. With no separators stored, sending
    // just decimalSeparator "," meets the default thousandSeparator "," and is refused.
    const { decimalSeparator = ".", thousandSeparator = "," } = sent;
    if (decimalSeparator === thousandSeparator) throw new Refusal(400, "The two separators must differ.");
    const updatedAt = nextUserChange(store, user.tenantId);
    const changed = changeUser(store, user.tenantId, () =>
      store.users.change(user, { ...ownMembersOf(sent), updatedAt }),
    );
    return settingsOf(changed, request);
  });

  // In Fastify, parsers that are set inside a registered plugin hold for that plugin alone, so the
  // upload can take any content type as bytes while the routes around it keep their own parsers.
  await app.register(async (upload: Api) => {
    upload.removeAllContentTypeParsers();
    upload.addContentTypeParser("*", { parseAs: "buffer" }, async (_: unknown, bytes: Buffer) => bytes);
    const options = { ...takes(raw, { bytes: 10 * MEGABYTE }), config: { slow: true } };
    upload.put("/user/:userId/settings/photo", options, async (request, reply) => {
      const owner = await store.transaction(() => self(request));
      const { body } = request;
      const picture =
        body instanceof Uint8Array &&
        (await resizePicture(body, photoLimits, owner.tenantId).catch(() => undefined));
      if (!picture) throw new Refusal(400, "This is no picture.");
      const user = await store.transaction(async () => {
        const { fileId } = await files.add(picture.bytes, picture.type, owner);
        // Must come before the change of photoUrl: photoOf reads the stored path, which afterwards
        // would lead to the new file. The user is read afresh, as the record may have changed
        // while the picture was resized.
        files.remove(photoOf(self(request))?.fileId ?? "");
        return store.users.change(self(request), { photoUrl: `/api/user/${owner.userId}/photo/${fileId}` });
      });
      return jsonText(reply, photoAddress(user, request));
    });
  });

  /** For all who work with the user. Each photo has an address of its own, so browsers can keep it. */
  app.get("/user/:userId/photo/:fileId", async ({ caller, params }, reply) => {
    const user = store.users.get(params.userId);
    const known = [caller.tenant, ...partnersOf(caller.tenantId, store)];
    // includes compares tenant objects, not their ids, so all three sources have to hand out the
    // same object for the same tenant.
    const photo = user && tenantsOf(user, store).some((tenant) => known.includes(tenant)) && photoOf(user);
    if (!photo || photo.fileId !== params.fileId) throw new Refusal(404);
    return sendFile(reply.header("cache-control", "private, max-age=86400"), files, photo);
  });

  function self({ caller, params }: ApiRequest): User {
    const user = params.userId === caller.userId && store.users.get(caller.userId);
    if (!user) throw new Refusal(403, "These are somebody else's settings.");
    return user;
  }

  function photoOf({ userId, photoUrl = "" }: User) {
    // The path "/api/user/u1/photo/f7" gives "f7". A file that belongs to another user doesn't
    // count, which also keeps the upload from removing it.
    const file = store.files.get(photoUrl.slice(photoUrl.lastIndexOf("/") + 1));
    return file?.userId === userId ? file : undefined;
  }
}

function settingsOf(user: User, request: ApiRequest): Item {
  const { userId, userName, email, title } = user;
  return { userId, userName, email, title, ...ownMembersOf(user), photoUrl: photoAddress(user, request) };
}

function ownMembersOf(record: Item): Item {
  return Object.fromEntries(ownMembers.map((member) => [member, record[member]]));
}

/** Only the path is stored: the host is whatever a request says, and others must not be sent there. */
function photoAddress({ photoUrl }: User, { protocol, host }: ApiRequest): string | undefined {
  return photoUrl && `${protocol}://${host}${photoUrl}`;
}
