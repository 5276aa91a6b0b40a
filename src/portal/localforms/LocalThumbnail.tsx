import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import type { Form } from "../../data/documents/Form";
import type { FileRef } from "../../data/files/FileRef";
import { FileService } from "../../data/files/FileService";
import { findTemplate } from "../../data/templates/findTemplate";
import { Thumbnail } from "../lists/DocumentRow";

/** The photo that a document's template names, from the device's file store. */
export const LocalThumbnail = observer(({ form }: { form: Form }) => {
  const storeId = thumbnailOf(form)?.storeId;
  const [src, setSrc] = useState<string>();
  useEffect(() => {
    if (!storeId) return;
    const shown = new AbortController();
    FileService.getURL(storeId, shown.signal).then(
      (address) => shown.signal.aborted || setSrc(address),
      () => setSrc(undefined), // the template's icon stands in for a file that is missing
    );
    return () => shown.abort();
  }, [storeId]);
  return <Thumbnail form={form} src={storeId ? src : undefined} />;
});

/** A key within rows stands for the first of them. */
export function thumbnailOf({ templateId, files }: Form): FileRef | undefined {
  const wanted = findTemplate(templateId)?.thumbnailKey;
  const keys = [wanted, wanted?.replaceAll(".", ".0.")];
  return files.find(({ key, property = "src" }) => property === "src" && keys.includes(key));
}
