import type { RawEndpoint } from "../../data/tenants/RawEndpoint";

/** The raw settings of a template. */
export const templateEndpoints: readonly RawEndpoint[] = [
  {
    name: "Access Restrictions",
    path: "template/{id}/settings/accessrestrictions",
    tip: "Allowlist vs. blocklist for form access within the tenant.",
    sample: {
      tagIds: ["..."],
      notTagIds: false,
      userRoleIds: ["..."],
      notUserRoleIds: false,
      keys: ["a", "b", "c"],
      isBlacklist: false,
      defaultKeyRestrictionType: 1,
      keyRestrictions: [{ type: 0, key: "a" }],
    },
  },
  {
    name: "Chat Settings",
    path: "template/{id}/settings/chat",
    tip: "Define the chat settings for this template.",
    sample: { isDisabled: false },
  },
  {
    name: "Event Mappings",
    path: "template/{id}/settings/eventmappings",
    tip: "Update activities from date fields and vice versa.",
    sample: [{ id: "...", dateKey: "a", defaultDuration: "1.00:00:00", linkFormMode: 1 }],
  },
  {
    name: "Location Settings",
    path: "template/{id}/settings/location",
    tip: "Set the location collection behaviour for this template. Do not set autoIntervalMinutes unless you know exactly what you are doing.",
    sample: { autoIntervalMinutes: 0, saveFromKeys: ["a"] },
  },
  {
    name: "Relationships Primary Key",
    path: "template/{id}/settings/primarykeystringtemplates",
    tip: "Makes a form available for referencing using below identifiers (as Parent).",
    sample: ["{a}", "{b.z}|{c}"],
  },
  {
    name: "Relationships Foreign Key",
    path: "template/{id}/settings/foreignkeysettings",
    tip: "Makes a form available for referencing using below identifiers (as Child). Do not use commas as delimiters please.",
    sample: [{ templateId: "...", stringTemplates: ['"{a}|{b}|{c}"'] }],
  },
  {
    name: "Sync Match Mode",
    path: "template/{id}/settings/syncmatchmode",
    tip: "Defines when forms are shared with partners. (0 = None, 1 = AutoShareAll, 2 = AutoShareIfSingle)",
    sample: "1",
  },
  {
    name: "Sync Settings",
    path: "template/{id}/sync/settings",
    tip: "Controls form sharing with partners.",
    sample: [
      {
        categories: [],
        unlockMode: 5,
        shared: false,
        permissible: false,
        published: false,
        writeNameKey: null,
        divsKey: null,
        titleTpl: null,
        unlockKey: null,
        unlockValue: null,
        accessRestriction: null,
        syncMatchKeys: [],
      },
    ],
  },
];
