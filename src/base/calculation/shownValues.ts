import type { DataEntry } from "../entries/DataEntry";
import type { DocumentContent } from "../entries/DocumentData";
import type { BegunDocument } from "../templates/formerSettings";
import { presentValues } from "./convertedChoices";
import { Proposals, type ProposingTemplate } from "./Proposals";
import { repeatedValues } from "./repeatedValues";

type Read = (document: DocumentContent & BegunDocument) => DataEntry[];

const readers = new WeakMap<ProposingTemplate, Read>();

/**
 * Reads what documents of a template show: their values as its fields take them, what it proposes where nobody has entered or
 * emptied anything, and what repeats other values.
 */
export function shownValues(template: ProposingTemplate): Read {
  const known = readers.get(template) ?? readerFor(template);
  readers.set(template, known);
  return known;
}

function readerFor(template: ProposingTemplate): Read {
  const proposals = new Proposals(template);
  const present = presentValues(template.keyMap);
  return (document) => {
    const data = [...present(document.data), ...proposals.of(document).flatMap(({ entries }) => entries)];
    return [...data, ...repeatedValues(data, template)];
  };
}
