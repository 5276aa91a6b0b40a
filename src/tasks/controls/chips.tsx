import type { CSSProperties, ReactNode } from "react";
import type { Option } from "../../embedded/controls/SelectField";
import type { TaskStatus } from "../../embedded/records/taskSettings";
import { type Accent, accents } from "../../ui/theme/accents";
import "./controls.css";

interface Chip {
  /** The name of an accent, or a color itself. */
  color?: string;
  label: string;
}

const accentsByName = new Map<string, Accent>(Object.entries(accents));
const MOST_CHIPS = 5;

/** The name of the accent that has this main color; any other color as it is. */
export function accentColorKey(color: string | undefined): string {
  if (!color) return "default";
  return [...accentsByName].find(([, { main }]) => main === color)?.[0] ?? color;
}

export function StatusChip({ color = "default", label }: Chip) {
  const accent = accentsByName.get(color);
  const style = { color: accent?.dark ?? color, backgroundColor: accent?.soft } satisfies CSSProperties;
  return (
    <span className={accent ? "chip" : "chip tinted"} style={style}>
      {label}
    </span>
  );
}

/** Statuses to choose from, each drawn as its chip. */
export function statusOptions(statuses: readonly TaskStatus[]): Option[] {
  return statuses.map(({ id, name, color }) => ({
    value: id,
    label: name,
    content: <StatusChip color={accentColorKey(color)} label={name} />,
  }));
}

export function StatusChipList({ items }: { items: readonly Chip[] }) {
  return <FoldedChips items={items} draw={(chip, key) => <StatusChip key={key} {...chip} />} />;
}

export function ChipList({ labels }: { labels: readonly string[] }) {
  const draw = ({ label }: Chip, key: number) => (
    <span key={key} className="chip">
      {label}
    </span>
  );
  return <FoldedChips items={labels.map((label) => ({ label }))} draw={draw} />;
}

/** The first chips and the number of the others; the tip names them all. */
function FoldedChips({
  items,
  draw,
}: {
  items: readonly Chip[];
  draw: (chip: Chip, key: number) => ReactNode;
}) {
  if (!items.length) return null;
  return (
    <span className="chip-list" data-tip={items.map(({ label }) => label).join(", ")}>
      {items.slice(0, MOST_CHIPS).map(draw)}
      {items.length > MOST_CHIPS && <span className="chip">+{items.length - MOST_CHIPS}</span>}
    </span>
  );
}
