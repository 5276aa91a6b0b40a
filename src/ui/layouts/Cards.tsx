import { createContext, type ReactNode, useContext, useRef } from "react";
import "./cards.css";

export interface Card {
  id: string;
  content: ReactNode;
}

/** Whether what is drawn there can be seen, or stands in a card that is hidden. */
export const ShownContext = createContext(true);

interface CardsProps {
  cards: Card[];
  /** The id of the card that is shown. */
  active: string | undefined;
  /** The id of the element that names a card, such as its tab. */
  labelledBy?: (id: string) => string;
}

/**
 * One card at a time. Each is drawn when it is first shown; hidden ones keep what they hold and where they were
 * scrolled to, also when cards are added, moved or taken away around them.
 */
export function Cards({ cards, active, labelledBy }: CardsProps) {
  const seen = useRef(new Set<string>());
  const areShown = useContext(ShownContext);
  if (active !== undefined) seen.current.add(active);
  return (
    <div className="cards">
      {cards
        .filter(({ id }) => seen.current.has(id))
        .map(({ id, content }) => (
          <div
            key={id}
            {...(labelledBy && { role: "tabpanel", "aria-labelledby": labelledBy(id) })}
            className="card"
            inert={id !== active}
          >
            <ShownContext value={areShown && id === active}>{content}</ShownContext>
          </div>
        ))}
    </div>
  );
}
