import "./palette.css";

interface PaletteProps {
  /** Six hexadecimal digits each. */
  colors: readonly string[];
  chosen?: string;
  pick: (color: string) => void;
}

/** Colours to pick one of, in a field or in a menu. */
export function Palette({ colors, chosen, pick }: PaletteProps) {
  return (
    <div className="palette">
      {colors.map((color) => (
        <button
          key={color}
          type="button"
          aria-label={`#${color}`}
          aria-pressed={color === chosen}
          style={{ backgroundColor: `#${color}` }}
          onClick={() => pick(color)}
        />
      ))}
    </div>
  );
}
