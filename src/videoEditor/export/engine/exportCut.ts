import { blameMedium, MediaError } from '../../media/MediaError';
import { mixTimelineAudio } from '../../media/sound/mixdown';
import { openVideo } from '../../media/video/openVideo';
import { isMediaBacked } from '../../model/elements';
import { type ExportOptions, type ExportResult, isAudioOnlyFormat } from '../../model/exports';
import { listElements } from '../../model/tracks';
import { buildRenderTree } from '../../render/tree/buildRenderTree';
import { VideoNode } from '../../render/tree/nodes';
import { toast } from '../../ui/toast';
import { composeCoverFrame } from './cover';
import { encodeMp3 } from './encodeMp3';
import { encodeVideo } from './encodeVideo';
import type { Cut } from './pictures/painter';

export interface ExportRequest {
  options: ExportOptions;
  onProgress?: (report: { progress: number }) => void;
  /** Answers true once the export is to be given up. */
  onCancel?: () => boolean;
}

class Cancelled extends Error {}

/** The share of the progress that the search for the sound's peak takes. */
const MIX_SHARE = 0.05;

/** Progress redraws the dialog, which would slow a fast export down. */
const PROGRESS_STEP = 0.002;

/** Rejects with what went wrong, worded for the user where it is known. */
export async function exportCut(given: Cut, request: ExportRequest): Promise<ExportResult> {
  const silentClips = new Set<string>();
  // A picture that is removed from the media meanwhile loses its address, but not its file.
  const mediaAssets = given.mediaAssets.map(asset =>
    asset.type === 'image' ? { ...asset, url: URL.createObjectURL(asset.file) } : asset,
  );
  const cut = { ...given, mediaAssets };
  try {
    const buffer = await writeCut(cut, request, silentClips);
    request.onProgress?.({ progress: 1 });
    if (silentClips.size > 0) {
      toast.warning('部分片段的声音无法解码，导出的文件里缺少这些声音', {
        description: [...silentClips].join('、'),
      });
    }
    warnOfLostMedia(cut);
    return { success: true, buffer };
  } catch (error) {
    if (error instanceof Cancelled) return { success: false, cancelled: true };
    const isFull = error instanceof DOMException && error.name === 'QuotaExceededError';
    throw isFull ? new Error('浏览器存储空间不足', { cause: error }) : namingClip(cut, error);
  } finally {
    for (const { type, url } of mediaAssets) if (type === 'image') URL.revokeObjectURL(url);
  }
}

/** With a hundred clips in a cut, nobody finds the broken one by a message that doesn't name it. */
function namingClip({ tracks, mediaAssets }: Cut, error: unknown): unknown {
  if (!(error instanceof MediaError)) return error;
  const { medium } = error;
  const asset = mediaAssets.find(({ file, url }) => file === medium || url === medium);
  const clip = listElements(tracks).find(({ element }) =>
    isMediaBacked(element)
      ? element.mediaId === asset?.id
      : element.type === 'sticker' && element.stickerId === medium,
  );
  return clip ? new Error(`片段「${clip.element.name}」：${error.message}`, { cause: error }) : error;
}

function warnOfLostMedia({ tracks, mediaAssets }: Cut): void {
  const known = new Set(mediaAssets.map(({ id }) => id));
  const names = listElements(tracks).flatMap(({ element }) =>
    isMediaBacked(element) && !known.has(element.mediaId) ? element.name : [],
  );
  if (names.length > 0)
    toast.warning('导出的文件里缺少素材已丢失的片段', {
      description: [...new Set(names)].join('、'),
    });
}

/** A film that can't be decoded would end the export only where it shows, minutes later. */
async function tryFilms({ settings, ...timeline }: Cut): Promise<void> {
  const { children } = buildRenderTree({ ...timeline, ...settings });
  const files = children.flatMap(node => (node instanceof VideoNode ? node.params.file : []));
  for (const file of new Set(files)) (await openVideo(file).catch(blameMedium(file))).input.dispose();
}

async function writeCut(
  cut: Cut,
  { options, onProgress, onCancel }: ExportRequest,
  silentClips: Set<string>,
): Promise<Blob> {
  const { canvasSize, fps } = cut.settings;
  const isAudioOnly = isAudioOnlyFormat(options);
  const hasSound = isAudioOnly || options.includeAudio;
  let reported = 0;
  const stage = (from: number, to: number) => (fraction: number) => {
    if (onCancel?.()) throw new Cancelled();
    const progress = from + (to - from) * fraction;
    if (progress - reported < PROGRESS_STEP || progress >= 1) return;
    reported = progress;
    onProgress?.({ progress });
  };

  if (!isAudioOnly) await tryFilms(cut);
  const image = isAudioOnly ? undefined : options.coverImage;
  const coverFrame = image && (await composeCoverFrame({ image, ...canvasSize }));
  const mix = hasSound
    ? await mixTimelineAudio({
        ...cut,
        checkpoint: stage(0, MIX_SHARE),
        onFailedClip: clip => silentClips.add(clip.timelineElement.name),
      })
    : null;
  const checkpoint = stage(hasSound ? MIX_SHARE : 0, 1);

  if (isAudioOnly) {
    if (!mix) throw new Error('工程里没有可导出的音频');
    return encodeMp3({ mix, quality: options.quality, checkpoint });
  }
  return encodeVideo({ ...options, cut, fps: options.fps ?? fps, coverFrame, mix, checkpoint });
}
