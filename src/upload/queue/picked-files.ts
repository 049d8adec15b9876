import { readPictureSuffix } from '../../images/picture-kind.ts';
import type { PickedImage } from '../../platform/dependencies.ts';
import type { SourceFile } from './upload-item.ts';
import type { UploadJournal } from './upload-journal.ts';

export type KeptImage = PickedImage & SourceFile;

/** Copies a picked photo into the journal: the phone may soon deny access to the original. */
export async function keepPicked(
  journal: UploadJournal,
  file: PickedImage,
  order: number,
): Promise<KeptImage> {
  const keptId = crypto.randomUUID();
  try {
    const trueSuffix = (await readPictureSuffix(file.blob)) ?? '';
    if (file.blob.size === 0) return file;
    const name = file.name.includes('.') || !trueSuffix ? file.name : `${file.name}.${trueSuffix}`;
    const size = file.blob.size;
    // The record comes first: the next start deletes files without one.
    await journal.keepRecord(keptId, { order, name, size, fields: {} });
    const blob = await journal.keepFile(keptId, file.blob);
    const readBytes = async () => new Uint8Array(await blob.arrayBuffer());
    return { name, size, blob, readBytes, keptId, isKept: blob !== file.blob, trueSuffix };
  } catch {
    journal.forgetKept(keptId);
    return { ...file, isUnreadable: true };
  }
}
