import { Button, type ButtonProps } from "../../ui/buttons/Button";
import type { Download } from "../services/Download";

const mimeTypes = { csv: "text/csv;charset=utf-8;", json: "application/json", text: "text/plain" };
/** Excel takes a table without it for one in another encoding. Answers lose it when they are read as texts. */
const BYTE_ORDER_MARK = "\ufeff";

interface DownloadButtonProps extends ButtonProps {
  /** Nothing is downloaded when it returns nothing. */
  dataProvider: () => Promise<Download | undefined>;
  dataType: keyof typeof mimeTypes;
  defaultFilename?: string;
}

export function DownloadButton({
  dataProvider,
  dataType,
  defaultFilename = "",
  ...rest
}: DownloadButtonProps) {
  const download = async () => {
    const file = await dataProvider();
    if (!file) return;
    const mark = dataType === "csv" ? BYTE_ORDER_MARK : "";
    save(new Blob([mark, file.data], { type: mimeTypes[dataType] }), file.filename ?? defaultFilename);
  };
  return <Button {...rest} onClick={download} />;
}

function save(file: Blob, name: string): void {
  const link = Object.assign(document.createElement("a"), {
    href: URL.createObjectURL(file),
    download: name,
    hidden: true,
  });
  document.body.appendChild(link).click();
  setTimeout(() => {
    URL.revokeObjectURL(link.href);
    link.remove();
  });
}
