import "./palette.css";

interface PaletteProps {
  /** Six hexadecimal digits each. */
  colors: readonly string[];
  chosen?: string;
  /** The one that the keyboard is at, while the focus is elsewhere. */
  highlighted?: string;
  pick: (color: string) => void;
}

/** Colours to pick one of, in a field or in a menu. */
export function Palette({ colors, chosen, highlighted, pick }: PaletteProps) {
  return (
    <div className="palette">
      {colors.map((color) => (
        <button
          key={color}
          type="button"
          aria-label={`#${color}`}
          aria-pressed={color === chosen}
          className={color === highlighted ? "highlighted" : undefined}
          style={{ backgroundColor: `#${color}` }}
          onClick={() => pick(color)}
        />
      ))}
    </div>
  );
}
