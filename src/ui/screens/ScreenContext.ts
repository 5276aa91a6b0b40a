import { createContext } from "react";
import type { AnyController } from "./ViewController";

/** The screen that a window is drawn for. */
export const ScreenContext = createContext<AnyController | undefined>(undefined);
