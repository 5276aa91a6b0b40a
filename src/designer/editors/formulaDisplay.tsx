import type { ReactNode } from "react";
import { library } from "../../base/calculation/library";
import { parse } from "../../base/calculation/parse";
import type { Template } from "../../data/templates/Template";

type Vocabulary = Pick<Template, "isValidFormulaVariable">;

/** A piece of a formula; those without a look are plain text. */
export interface FormulaPiece {
  text: string;
  look?: "known" | "wrong";
  /** What is wrong with it. */
  fault?: string;
}

const LITERAL = /"[^"]*"|'[^']*'/g;
/** A reference, the name of a function that is called, or a quote mark without a partner. */
const HIGHLIGHTED = /\{[^{}]*\}|\b\w+(?=\s*\()|["']/g;
/** Still evaluated for old templates; new formulas are to use `any`. */
const RETIRED = "atLeastOne";
const HOW_TO_WRITE = "Put available fields in braces and texts in quotes. Decimals take a point.";

/**
 * A formula with its references in grey, and in red whatever can't work, with the reason below.
 * @param fault what is wrong with all of it
 */
export function renderFormula(
  formula: string | null | undefined,
  template: Vocabulary,
  fault?: string,
): ReactNode {
  if (!formula) return "";
  return draw(fault ? [{ text: formula, look: "wrong", fault }] : readFormula(formula, template));
}

/** The target of a calculation is exactly one known reference. It is in red where a variable would take a field's key. */
export function renderTarget(
  target: string | null | undefined,
  template: Vocabulary,
  isTaken = false,
): ReactNode {
  const text = target ?? "";
  const [, name] = /^\{([^{}]+)\}$/.exec(text) ?? [];
  if (!name) return draw([{ text, look: "wrong", fault: "Put one of the available fields in braces." }]);
  if (isTaken) return draw([{ text, look: "wrong", fault: "A field has this name." }]);
  return draw([lookAt(text, template)]);
}

export function readFormula(formula: string, template: Vocabulary): FormulaPiece[] {
  // Literals give way to as many signs without a meaning, so that everything keeps its place.
  const code = formula.replace(LITERAL, ({ length }) => "#".repeat(length));
  const unreadable: FormulaPiece[] = [{ text: formula, look: "wrong", fault: HOW_TO_WRITE }];
  if (!isValidFormulaSyntax(code)) return unreadable;

  const pieces: FormulaPiece[] = [];
  let end = 0;
  for (const { 0: found, index } of code.matchAll(HIGHLIGHTED)) {
    const piece = lookAt(found, template);
    if (!piece.look) continue;
    pieces.push({ text: formula.slice(end, index) }, piece);
    end = index + found.length;
  }
  // Such as "* 1,19", whose result would just be missing.
  if (pieces.every(({ look }) => look !== "wrong") && !parse(formula)) return unreadable;
  return [...pieces, { text: formula.slice(end) }].filter(({ text }) => text);
}

/** Whether every brace has its partner, and none lies between two others. */
function isValidFormulaSyntax(text: string): boolean {
  return !/[{}]/.test(text.replace(/\{[^{}]*\}/g, ""));
}

function lookAt(text: string, template: Vocabulary): FormulaPiece {
  const name = text.replace(/^\{|\}$/g, "");
  if (name !== text)
    return template.isValidFormulaVariable(name)
      ? { text, look: "known" }
      : { text, look: "wrong", fault: `"${name}" is none of the available fields.` };
  if (text === RETIRED) return { text, look: "wrong", fault: `Use "any" instead of "${RETIRED}".` };
  if (Object.hasOwn(library, text)) return { text };
  const isName = /^\w/.test(text);
  return { text, look: "wrong", fault: isName ? `There is no function "${text}".` : HOW_TO_WRITE };
}

function draw(pieces: readonly FormulaPiece[]): ReactNode {
  const fault = pieces.find((piece) => piece.fault)?.fault;
  return (
    <>
      <code className="formula">
        {pieces.map(({ text, look }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a piece is known by nothing but its place
          <span key={place} className={look && `formula-${look}`}>
            {text}
          </span>
        ))}
      </code>
      {fault && <div className="formula-fault">{fault}</div>}
    </>
  );
}
