import { type ImgHTMLAttributes, useState } from "react";
import { brandLogo, defaultLogo } from "./logo";

/** The brand's logo, or the default one when the brand has none. */
export function BrandLogo(props: Omit<ImgHTMLAttributes<HTMLImageElement>, "src" | "alt">) {
  const [logo, setLogo] = useState(brandLogo);
  return <img {...props} src={logo} alt="Vexo" onError={() => setLogo(defaultLogo)} />;
}
