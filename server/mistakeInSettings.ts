import { tryParseJson } from "../src/base/text/tryParseJson.ts";

interface Rule {
  fits(value: string): boolean;
  expected: string;
}

const hosts: Rule = {
  fits: (value) =>
    value.split(/\s+/).every((host) => /^([a-z]+:\/\/)?(\*\.)?[\w.-]+(:\d+)?(\/[\w./-]*)?$/.test(host)),
  expected: 'hosts, separated by blanks, such as "files.example *.maps.example"',
};

/** The variables that don't take every text; README.md tells what they are for. */
const rules: Record<string, Rule> = {
  PORT: {
    fits: (value) => /^\d+$/.test(value) && Number(value) < 65_536,
    expected: "a number below 65536, such as 4100",
  },
  ADDRESS: {
    fits: (value) => /^https?:\/\/[^/?#]+\/?$/i.test(value) && URL.canParse(value),
    expected: "the address that users open, without a path, such as https://vexo.example",
  },
  CONTENT_HOSTS: hosts,
  MAP_HOSTS: hosts,
  REPORT_HOSTS: hosts,
  ICE_SERVERS: {
    fits(value) {
      const servers = tryParseJson(value);
      return Array.isArray(servers) && servers.every(isIceServer);
    },
    expected:
      'JSON such as [{ "urls": "stun:stun.example" }, { "urls": "turn:turn.example", "username": "vexo", "credential": "…" }]',
  },
};

/** Says what is wrong with the settings, to whoever starts the server; nothing when they can be used. */
export function mistakeInSettings(env: NodeJS.ProcessEnv): string | undefined {
  for (const [name, { fits, expected }] of Object.entries(rules)) {
    const value = env[name]?.trim();
    if (value && !fits(value)) return `${name} is "${value}". It must be ${expected}.`;
  }
  if (Boolean(env.MICROSOFT_CLIENT_ID) !== Boolean(env.MICROSOFT_DIRECTORY_ID))
    return "Of MICROSOFT_CLIENT_ID and MICROSOFT_DIRECTORY_ID only one is set. They count together.";
  return undefined;
}

/** Browsers refuse a call with any other. */
function isIceServer(server: unknown): boolean {
  const { urls, username, credential } = Object(server);
  const all = [urls].flat();
  return all.every((url) => /^stuns?:\S/.test(url) || (/^turns?:\S/.test(url) && username && credential));
}
