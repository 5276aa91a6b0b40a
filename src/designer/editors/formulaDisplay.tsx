import type { ReactNode } from "react";
import { library } from "../../base/calculation/library";
import { parse } from "../../base/calculation/parse";
import type { Template } from "../../data/templates/Template";

type Vocabulary = Pick<Template, "isValidFormulaVariable">;

/** A piece of a formula; those without a look are plain text. */
export interface FormulaPiece {
  text: string;
  look?: "known" | "wrong";
}

const LITERAL = /"[^"]*"|'[^']*'/g;
/** A reference, the name of a function that is called, or a quote mark without a partner. */
const HIGHLIGHTED = /\{[^{}]*\}|\b\w+(?=\s*\()|["']/g;
/** Still evaluated for old templates; new formulas are to use `any`. */
const RETIRED = "atLeastOne";

/** A formula with its references in grey, and in red whatever can't work: all of one of which that is known as a whole. */
export function renderFormula(
  formula: string | null | undefined,
  template: Vocabulary,
  isWrong = false,
): ReactNode {
  if (!formula) return "";
  return draw(isWrong ? [{ text: formula, look: "wrong" }] : readFormula(formula, template));
}

/** The target of a calculation is exactly one known reference. It is in red where a variable would take a field's key. */
export function renderTarget(
  target: string | null | undefined,
  template: Vocabulary,
  isTaken = false,
): ReactNode {
  const [, name] = /^\{([^{}]+)\}$/.exec(target ?? "") ?? [];
  const isKnown = name && !isTaken && template.isValidFormulaVariable(name);
  return draw([{ text: target ?? "", look: isKnown ? "known" : "wrong" }]);
}

export function readFormula(formula: string, template: Vocabulary): FormulaPiece[] {
  // Literals give way to as many signs without a meaning, so that everything keeps its place.
  const code = formula.replace(LITERAL, ({ length }) => "#".repeat(length));
  if (!isValidFormulaSyntax(code)) return [{ text: formula, look: "wrong" }];

  const pieces: FormulaPiece[] = [];
  let end = 0;
  for (const { 0: found, index } of code.matchAll(HIGHLIGHTED)) {
    const look = lookOf(found, template);
    if (!look) continue;
    pieces.push(
      { text: formula.slice(end, index) },
      { text: formula.slice(index, index + found.length), look },
    );
    end = index + found.length;
  }
  // Such as "* 1,19", whose result would just be missing.
  const isUnreadable = pieces.every(({ look }) => look !== "wrong") && !parse(formula);
  if (isUnreadable) return [{ text: formula, look: "wrong" }];
  return [...pieces, { text: formula.slice(end) }].filter(({ text }) => text);
}

/** Whether every brace has its partner, and none lies between two others. */
function isValidFormulaSyntax(text: string): boolean {
  return !/[{}]/.test(text.replace(/\{[^{}]*\}/g, ""));
}

function lookOf(found: string, template: Vocabulary): FormulaPiece["look"] {
  if (found.startsWith("{")) return template.isValidFormulaVariable(found.slice(1, -1)) ? "known" : "wrong";
  return Object.hasOwn(library, found) && found !== RETIRED ? undefined : "wrong";
}

function draw(pieces: readonly FormulaPiece[]): ReactNode {
  return (
    <code className="formula">
      {pieces.map(({ text, look }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a piece is known by nothing but its place
        <span key={place} className={look && `formula-${look}`}>
          {text}
        </span>
      ))}
    </code>
  );
}
