import type { ProjectCut } from '@/storage/projects/records';
import type { ImportedAssets } from './importAssets';
import { type PackingContext, packAsset } from './packNodes';

/** The cut with its files named as they are in the package; nothing when its document can't be read. */
export async function packCut(
  cut: ProjectCut | undefined,
  context: PackingContext,
): Promise<ProjectCut | undefined> {
  if (!cut) return undefined;
  const document = await packAsset(cut.document, context);
  if (document === cut.document) return undefined;
  const media: ProjectCut['media'] = {};
  for (const [id, address] of Object.entries(cut.media)) {
    media[id] = await packAsset(address, context);
  }
  return { ...cut, document, media };
}

/** The cut with the packed files as files of this device. */
export function unpackCut(cut: ProjectCut | undefined, imported: ImportedAssets): ProjectCut | undefined {
  const document = cut && imported.get(cut.document)?.assetUrl;
  if (!document) return undefined;
  const media = Object.entries(cut.media).flatMap(([id, uri]) => {
    const file = imported.get(uri);
    return file ? [[id, file.assetUrl]] : [];
  });
  return { ...cut, document, media: Object.fromEntries(media) };
}
