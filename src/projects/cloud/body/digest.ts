import { normalizeLoadedConnections, normalizeLoadedNodes } from '@/canvas/model/loadedDocument';
import { sortedFields } from '@/common/canonicalJson';
import { sha256Hex } from '@/common/contentHash';
import { yieldToPage } from '@/common/yieldToPage';
import type { ProjectListEntry } from '@/storage/projects/records';
import type { StudioProject } from '../../records';
import type { ProjectCloudLink } from '../records';
import type { CloudEncoder, EncodedBody, EncodeOptions } from './encode';
import { encodeItems, joinBytes } from './jsonBytes';

/** Fields that a device fills in by itself, by merely showing the canvas. */
const deviceFields = new Set(['mediaMissing', 'localFilePath', 'thumbnail', 'places']);

const canonical = (key: string, value: unknown) => (deviceFields.has(key) ? undefined : sortedFields(value));

const digestOf = async (items: readonly unknown[]) =>
  sha256Hex(await joinBytes(await encodeItems(items, canonical)));

export interface CloudDigest {
  encoded: EncodedBody;
  /** The cover's hash. */
  thumb: string | null;
  pushedCover: string | null;
  /** Equal digests mean that there is nothing new to push. */
  digest: string;
}

/**
 * Opening and saving a project must leave its digest alone, or merely looking at it would end in a conflict. So it is
 * taken of the canvas as it opens, without the time of the save and without what follows from the nodes: the ledger,
 * and a cover that the user hasn't chosen.
 */
export async function computeCloudDigest(
  { encode, thumbnailHash }: CloudEncoder,
  record: StudioProject,
  { name, thumbnail, coverPinned, lastModified }: ProjectListEntry,
  {
    pushedName = name,
    pushedCover,
    ...options
  }: EncodeOptions & Pick<ProjectCloudLink, 'pushedName' | 'pushedCover'> = {},
): Promise<CloudDigest> {
  // A pull has stored the body anew, which is no change of its content.
  const encoded = await encode({ ...record, projectName: name, timestamp: lastModified }, options);
  const thumb = await thumbnailHash(thumbnail);
  const cover = pushedCover === undefined && coverPinned ? thumb : (pushedCover ?? null);
  await yieldToPage();
  const nodes = normalizeLoadedNodes(encoded.project.nodes);
  await yieldToPage();
  const connections = normalizeLoadedConnections(encoded.project.connections, nodes);
  return {
    encoded,
    thumb,
    pushedCover: cover,
    digest: await digestOf([
      pushedName,
      cover,
      ...nodes,
      ...connections,
      ...(record.cut ? [record.cut.hash] : []),
    ]),
  };
}
