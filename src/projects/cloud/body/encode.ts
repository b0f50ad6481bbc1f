import { withData } from '@/canvas/model/nodeData';
import type { CanvasNode } from '@/canvas/model/records';
import { assetHashOf, toAssetUrl } from '@/common/assetUrl';
import { mapWithLimit } from '@/common/async';
import { createLog } from '@/common/log';
import { mapInSlices } from '@/common/yieldToPage';
import { type CloudRef, isRowLocalError } from '@/storage/sync/media/cloudRefs';
import type { StudioProject } from '../../records';
import { isEmbeddedMedia } from '../../saving/cleanValue';
import type { PersistEmbeddedMedia } from '../../saving/embeddedMedia';
import { collectTexts, hashesOf, mapProjectTexts, ownFileOf } from './addresses';

const log = createLog('projectCloudSync');

export interface EncodeOptions {
  /** Media whose upload was given up get another chance. */
  retryFailed?: boolean;
}

/** A project as the cloud keeps it: its media named by their hashes. */
export interface EncodedBody {
  project: StudioProject;
  hashes: string[];
  /** The addresses of media that stay on this device. */
  localOnly: string[];
  /** The files behind the hashes. */
  sources: Record<string, string>;
}

export type CloudEncoder = ReturnType<typeof createCloudEncoder>;

interface Collaborators {
  toCloudRef(url: string, options?: EncodeOptions): Promise<CloudRef>;
  persistMedia: PersistEmbeddedMedia;
}

/** A model platform's own "asset://asset-…" ids are no files. */
const isFileAddress = (text: string) => /^asset:\/\/(\/|[A-Za-z]:|[a-f0-9]{64})/.test(text);
const asMedium = (text: string) => (isFileAddress(text) || isEmbeddedMedia(text) ? text : undefined);

export function createCloudEncoder({ toCloudRef, persistMedia }: Collaborators) {
  /** The address stays whenever the medium can't go. Fails on what doesn't concern this medium alone. */
  async function resolve(text: string, options?: EncodeOptions): Promise<CloudRef> {
    const url = isEmbeddedMedia(text) ? (await persistMedia(text))?.assetUrl : text;
    if (!url) return { url: text };
    try {
      const ref = await toCloudRef(url, options);
      return { ...ref, url: ref.url || url };
    } catch (error) {
      if (!isRowLocalError(error)) throw error;
      return { url, mediaState: 'local-only' };
    }
  }

  async function encode(record: StudioProject, options?: EncodeOptions): Promise<EncodedBody> {
    const refs = new Map<string, CloudRef>();
    const resolveAll = (urls: string[]) =>
      mapWithLimit(
        [...new Set(urls)],
        8,
        async url => refs.has(url) || refs.set(url, await resolve(url, options)),
      );

    await resolveAll(await collectTexts(record, asMedium));
    const localOnly = [...refs.values()].filter(ref => ref.mediaState).map(ref => ref.url);
    const named = await mapProjectTexts(record, text => refs.get(text)?.url ?? text);

    // A node may still show a link that expires, although its file is on this device.
    const linkedFileOf = (node: CanvasNode) => {
      const own = ownFileOf(node);
      return own && !assetHashOf(own.url) ? { field: own.field, fileUrl: toAssetUrl(own.path) } : undefined;
    };
    await resolveAll((await mapInSlices(named.nodes, linkedFileOf)).flatMap(file => file?.fileUrl ?? []));
    const nodes = await mapInSlices(named.nodes, node => {
      const file = linkedFileOf(node);
      const ref = file && refs.get(file.fileUrl);
      return file && ref && !ref.mediaState && assetHashOf(ref.url)
        ? withData(node, { [file.field]: ref.url })
        : node;
    });

    const sources: Record<string, string> = {};
    for (const { url, path } of refs.values()) {
      const hash = assetHashOf(url);
      if (hash && path) sources[hash] = path;
    }
    const project = { ...named, nodes };
    return { project, hashes: await hashesOf(project), localOnly, sources };
  }

  async function thumbnailHash(coverUrl: string | undefined): Promise<string | null> {
    if (!coverUrl || !asMedium(coverUrl)) return null;
    try {
      return assetHashOf((await resolve(coverUrl, { retryFailed: true })).url) ?? null;
    } catch (error) {
      log.warn('封面取 hash 失败，按无封面推送', coverUrl.slice(0, 64), error);
      return null;
    }
  }

  return { encode, thumbnailHash };
}
