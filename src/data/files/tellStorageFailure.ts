import { raise } from "../../base/events/raise";
import { UI } from "../../ui/UI";

const ADVICE =
  "Please make sure you are not in Private/Incognito mode, allow data to be stored and your device's storage " +
  "is not full.<br>确保您不处于私人/隐身模式，允许存储数据，硬盘驱动器不满。";

let isShown = false;

/** Reports that the device can't keep something, and tells the user what may help. */
export async function tellStorageFailure(label: string, error: unknown): Promise<void> {
  raise({ msg: `${label}: ${describe(error)}` });
  if (isShown) return; // what fails once mostly fails again and again
  isShown = true;
  try {
    await UI.alert("File Storage Error", ADVICE);
  } finally {
    isShown = false;
  }
}

function describe(error: unknown): string {
  const cause = error instanceof Error ? (error.cause ?? error) : error;
  if (!(cause instanceof Error)) return String(cause);
  const { name, message } = cause;
  const code = cause instanceof DOMException ? cause.code : undefined;
  return [code, name, message, cause].join(", ");
}
