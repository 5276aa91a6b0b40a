import { type ImgHTMLAttributes, useState } from "react";
import { Info } from "./Info";

const FOLDER = "resources/images";

/** The brand's logo, or the default one when the brand has none. */
export function BrandLogo(props: Omit<ImgHTMLAttributes<HTMLImageElement>, "src" | "alt">) {
  const [logo, setLogo] = useState(`${FOLDER}/${Info.branding}-logo.svg`);
  return <img {...props} src={logo} alt="Vexo" onError={() => setLogo(`${FOLDER}/vexo-logo.svg`)} />;
}
