import { standInControl } from "./standInControl";

// The script that stands in for the map service's. Its address names the function to call when it is ready.

const { src } = document.currentScript as HTMLScriptElement;
globalThis.Microsoft = { Maps: standInControl };
Reflect.get(globalThis, new URL(src).searchParams.get("callback") ?? "")?.();
