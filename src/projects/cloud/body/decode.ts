import { withData } from '@/canvas/model/nodeData';
import { assetHashOf, toAssetUrl } from '@/common/assetUrl';
import { mapWithLimit } from '@/common/async';
import { isContentHash } from '@/common/contentHash';
import type { StudioProject } from '../../records';
import { collectTexts, mapProjectTexts, ownFileOf } from './addresses';

export interface DecodedBody {
  data: StudioProject;
  /** The media that have no file here. They keep their hashes. */
  unresolved: string[];
  isChanged: boolean;
}

/** An address with an extension names an entry of this device's cache already. */
export const bareHashOf = (text: string) => (text.includes('.') ? undefined : assetHashOf(text));

/** Names a project's media by their files on this device. */
export async function decodeProject(
  record: StudioProject,
  locate: (hash: string) => Promise<string | null>,
  hashOf = assetHashOf,
): Promise<DecodedBody> {
  const hashes = await collectTexts(record, hashOf);
  const paths = new Map(await mapWithLimit(hashes, 8, async hash => [hash, await locate(hash)] as const));
  const pathOf = (text: string) => paths.get(hashOf(text) ?? '');

  // The path that came along is the other device's.
  const nodes = record.nodes.map(node => {
    const localFilePath = pathOf(ownFileOf(node)?.url ?? '');
    if (localFilePath) return withData(node, { localFilePath });
    // The browser edition has no paths, and stores the hash in their place.
    return isContentHash(`${node.data?.localFilePath}`) ? withData(node, { localFilePath: undefined }) : node;
  });
  const data = await mapProjectTexts({ ...record, nodes }, text => {
    const path = pathOf(text);
    return path ? toAssetUrl(path) : text;
  });
  const unresolved = hashes.filter(hash => !paths.get(hash));
  return { data, unresolved, isChanged: unresolved.length < hashes.length };
}
