import type { Owned } from "./records.ts";

/** A way to make documents of one template from the lines of a spreadsheet. */
export interface Import extends Owned {
  importId: string;
  name?: string;
  divs: string[];
  defaultTemplateId?: string;
  /** What a mapping that is written as JSON calls its template. */
  templateId?: string;
  /** Headers that stand for fields, besides the fields' own names. */
  map?: { sourceKey: string; targetKey: string }[];
}

/** One uploaded file, and what has become of its lines so far. */
export interface ImportJob extends Owned {
  sessionId: string;
  importId: string;
  user: string;
  timestamp: string;
  created: number;
  /** What was left out first, and why, in lines for people. */
  notes: string[];
  /** The lines that were left out besides. */
  others?: LeftOutLines;
  /** The last line that was read. */
  readTo?: number;
  isCancelled?: boolean;
  isFinished?: boolean;
  /**
   * It has made nothing yet: whoever began it is to say what becomes of the lines that were there already, whether lines that are
   * alike are meant so, and whether the columns that fill no field can be left out.
   */
  question?: {
    known: number;
    lines: number;
    unknown?: string[];
    /** Which of the known lines say something else than their documents, for people. */
    differing?: string;
    /** Which new lines have what identifies a document in common with another line, for people. */
    alike?: string;
  };
}

export interface LeftOutLines {
  count: number;
  /** The first and the last line of each row of them. Only so many are kept. */
  ranges: [from: number, to: number][];
}
