import type { Directory } from "../ui/screens";

export const chatScreens: Directory = {};
