import type { Directory } from "../ui/screens";

export const designerScreens: Directory = {};
