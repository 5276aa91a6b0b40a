import type { Directory } from "../ui/screens";

export const taskScreens: Directory = {};
