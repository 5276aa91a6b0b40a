/*
 * A table of settings is turned into one pair of GET and PUT routes per entry, so that a setting
 * can be written without uploading the whole design. A PUT checks the body's form, that the
 * template is unlocked and which ids the caller may name, then stores the value under its member
 * with a later time of change. Copies of templates are updated after that, from the store.
 */
import { type TSchema, Type } from "typebox";
import { Refusal } from "../base/Refusal.ts";
import { flag, list, object, some, takes, text, texts, withOthers } from "../base/schemas.ts";
import type { Api } from "../http/Api.ts";
import { jsonText } from "../http/jsonText.ts";
import type { Server } from "../http/Server.ts";
import type { Template } from "../records/Template.ts";
import type { Caller } from "../session/Caller.ts";
import { laterThan } from "../store/laterThan.ts";
import { formerSettings } from "../store/restrictionFor.ts";
import { designedTemplate } from "../templates/designedTemplate.ts";
import { updateAllCopies } from "../templates/handedOn.ts";
import { mustKnowIds } from "../templates/mustKnowIds.ts";
import { sentRestriction, syncMembers } from "../templates/sentTemplate.ts";

interface Setting {
  /** Where the template holds it. */
  member: string;
  /** Every device that has the template reads the value, those of partners too: only what fits is taken. */
  body: TSchema;
  /**
   * What GET answers while the template holds nothing here, and what an empty object sent to PUT
   * is stored as.
   */
  unset: unknown;
}

/**
 * From 0 to 10080, which is one week.
 */
const minutes = Type.Number({ minimum: 0, maximum: 7 * 24 * 60 });

/**
 * The key is the path behind the template's id: "settings/chat" gives GET and PUT for
 * /template/:templateId/settings/chat.
 */
const settings: Record<string, Setting> = {
  "settings/accessrestrictions": { member: "accessRestriction", body: sentRestriction, unset: null },
  "settings/chat": { member: "chatSettings", body: some({ isDisabled: flag }), unset: {} },
  "settings/eventmappings": {
    member: "eventMaps",
    body: list(object({ id: text, dateKey: text }, { defaultDuration: text })),
    unset: [],
  },
  "settings/location": {
    member: "locationSettings",
    body: some({ autoIntervalMinutes: minutes, saveFromKeys: texts }),
    unset: {},
  },
  "settings/primarykeystringtemplates": { member: "primaryKeyStringTemplates", body: texts, unset: [] },
  "settings/foreignkeysettings": {
    member: "foreignKeySettings",
    body: list(object({ templateId: text, stringTemplates: texts })),
    unset: [],
  },
  "settings/syncmatchmode": { member: "syncMatchMode", body: Type.Enum([0, 1, 2]), unset: 0 },
  "sync/settings": {
    member: "syncSettings",
    body: list(some({ ...syncMembers, accessRestriction: Type.Union([sentRestriction, Type.Null()]) })),
    unset: [],
  },
};

/** Settings of a template that are written one by one, past the designer. */
export function templateSettingRoutes(app: Api, { store }: Server): void {
  for (const [path, { member, body, unset }] of Object.entries(settings)) {
    const valueIn = (template: Template) => template[member] ?? unset;

    app.get(`/template/:templateId/${path}`, async (request, reply) =>
      jsonText(reply, valueIn(designedTemplate(store, request))),
    );

    app.put(`/template/:templateId/${path}`, takes(withOthers(body)), async (request, reply) => {
      const { caller, body: sent } = request;
      const template = designedTemplate(store, request);
      mustBeAtRest(template, caller);
      // Lists and single values take the same way: flat() unwraps a list, and a null adds nothing
      // to the object. Ids that are stored already are passed along with each sent item.
      const stored = Object.assign({}, ...[valueIn(template)].flat());
      for (const item of [sent].flat()) mustKnowIds(store, caller, Object(item), stored);
      // An empty restriction would be a list of open keys without any, and lock everything.
      const value = JSON.stringify(sent) === "{}" ? unset : sent;
      // The former settings are taken from the template as it was before this value, so they
      // belong in the same change.
      const changed = store.templates.change(template, {
        [member]: value,
        lastChange: laterThan(template.lastChange),
        formerSyncSettings: formerSettings(template),
      });
      updateAllCopies(store);
      return jsonText(reply, valueIn(changed));
    });
  }
}

/** A designer's draft of the earlier state could no longer be uploaded. */
function mustBeAtRest({ lockedBy }: Template, { userId }: Caller): void {
  // Even the holder of the lock is refused here, unlike with the merge routes, but gets an
  // explanation instead of a bare 423.
  if (lockedBy === userId)
    throw new Refusal(400, "You have locked this template. Upload or unlock it first.");
  if (lockedBy) throw new Refusal(423);
}
