/*
 * Collects the sections from their folder and shows the one whose title stands in the address
 * after the `#`. The links change nothing but that hash; `useAddressHash` follows it and has the
 * page drawn again.
 */
import { useEffect, useState } from "react";
import { Guard } from "../../src/ui/screens/Guard";
import "./controls.css";
import type { Section } from "./Section";

const files = import.meta.glob<{ default: Section }>("./sections/*.tsx", { eager: true });
/**
 * A section without an order counts as 100, so it stands after those with a lower number.
 */
const sections = Object.values(files)
  .map((file) => file.default)
  .sort((a, b) => (a.order ?? 100) - (b.order ?? 100) || a.title.localeCompare(b.title));

/** Every standard control in its states, one section at a time: `/controls#Windows`. */
export function ControlsPage() {
  const title = useAddressHash();
  // An empty or unknown hash leads to the first section.
  const section = sections.find((one) => one.title === title) ?? sections[0];
  return (
    <div className="controls-page">
      <nav aria-label="Sections">
        {sections.map((one) => (
          <a key={one.title} href={`#${one.title}`} aria-current={one === section ? "page" : undefined}>
            {one.title}
          </a>
        ))}
      </nav>
      <main>
        <h1>{section.title}</h1>
        <Guard key={section.title} name={section.title}>
          <section.Draw />
        </Guard>
      </main>
    </div>
  );
}

function useAddressHash(): string {
  // Decoded, because the browser escapes a space in a title as `%20`.
  const read = () => decodeURIComponent(location.hash.slice(1));
  const [hash, setHash] = useState(read);
  useEffect(() => {
    const follow = () => setHash(read());
    addEventListener("hashchange", follow);
    return () => removeEventListener("hashchange", follow);
  });
  return hash;
}
