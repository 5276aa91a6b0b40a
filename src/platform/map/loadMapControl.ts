import { loadScript } from "../loadScript";
import type { MapControl } from "./MapControl";

/** The global function that the control's script calls when it is ready, which is later than when it has run. */
const CALLBACK = "AppuxmapView";
/** Milliseconds after which a script that hasn't called back counts as failed. */
const PATIENCE = 60_000;

let loading: Promise<MapControl> | undefined;

/** The map control. Its script is loaded once for all callers; after a failure, the next call tries again. */
export function loadMapControl(addressFor: (callback: string) => string): Promise<MapControl> {
  const present = globalThis.Microsoft?.Maps;
  if (present?.Map && !loading) return Promise.resolve(present);
  loading ??= load(addressFor(CALLBACK)).finally(() => {
    loading = undefined;
  });
  return loading;
}

/** Resolves when the control has all of these modules. It loads none twice. */
export async function loadMapModules(control: MapControl, names: readonly string[]): Promise<void> {
  await Promise.all(names.map((name) => new Promise<void>((loaded) => control.loadModule(name, loaded))));
}

async function load(address: string): Promise<MapControl> {
  await new Promise((resolve, reject) => {
    Object.assign(globalThis, { [CALLBACK]: resolve });
    loadScript(address).catch(reject);
    setTimeout(reject, PATIENCE, new Error("The map's script doesn't call back."));
  });
  const control = globalThis.Microsoft?.Maps;
  if (!control) throw new Error("The map's script brought no map.");
  return control;
}
