import { Collection } from "../../base/records/Collection";
import { apiStorage } from "../apiStorage";
import { Tag } from "./Tag";

/** The company's tags. */
export const Tags = new Collection(Tag, { id: "Tags", storage: apiStorage("tag/"), writesAtOnce: true });
