import { create } from 'zustand';
import { errorMessage } from '@/common/errors';
import { duringActivity } from '../../../bridge/activities';
import type { EditorCore } from '../../../core/EditorCore';
import { editorLog } from '../../../log';
import { importMediaFiles } from '../../../media/import/importMediaFiles';
import type { ElementPatch, VideoElement } from '../../../model/elements';
import type { MediaAsset } from '../../../model/media';
import { mediaTimeFromSeconds } from '../../../model/time';
import { isQuotaExceededError } from '../../../storage/quota';
import { toast } from '../../../ui/toast';
import { buildReversePatch, buildUnreversePatch, getElementSourceWindowSeconds } from './reversePatches';

export interface ReverseJob {
  /** From 0 to 1. */
  progress: number;
  cancel(): void;
}

export const useReverseJob = create<{ job: ReverseJob | null }>(() => ({ job: null }));

/** The asset plays the project's own copy of the file, so that the given one can go. */
async function storeHidden({ project, media }: EditorCore, file: File): Promise<MediaAsset> {
  const projectId = project.getActive().metadata.id;
  const [item] = await importMediaFiles({ files: [file] });
  if (!item) throw new Error('倒放结果无法解析');
  const added = await media.addMediaAsset({ projectId, asset: { ...item, ephemeral: true } });
  if (!added) throw new Error('倒放素材保存失败');
  return added;
}

async function makeReversedCopy(editor: EditorCore, element: VideoElement, { file, name }: MediaAsset) {
  const running = new AbortController();
  const onProgress = ({ progress }: { progress: number }) =>
    useReverseJob.setState({ job: { progress, cancel: () => running.abort() } });
  onProgress({ progress: 0 });
  const { renderReversedClip } = await import('./renderReversedClip');
  const stretch = getElementSourceWindowSeconds(element);
  const { film, discard } = await renderReversedClip({
    file,
    ...stretch,
    signal: running.signal,
    onProgress,
  });
  return storeHidden(editor, new File([film], `${name}（倒放）.mp4`, { type: 'video/mp4' })).finally(discard);
}

/** Makes a clip play backwards, or a reversed one forwards again. Tells the user what went wrong; never fails. */
export async function toggleReverse(
  editor: EditorCore,
  { trackId, element }: { trackId: string; element: VideoElement },
): Promise<void> {
  if (useReverseJob.getState().job) return;
  const { reversedFrom } = element;
  const apply = (patch: ElementPatch) =>
    editor.timeline.updateElements({ updates: [{ trackId, elementId: element.id, patch }] });
  const source = editor.media.getAsset({ id: (reversedFrom ?? element).mediaId });
  if (!source?.file)
    return void toast.error(reversedFrom ? '找不到源素材，无法取消倒放' : '找不到源素材，无法倒放');
  if (reversedFrom) return apply(buildUnreversePatch(element, reversedFrom));
  try {
    const { id: mediaId, duration: seconds = 0 } = await duringActivity('reversal', () =>
      makeReversedCopy(editor, element, source),
    );
    apply(buildReversePatch(element, mediaId, mediaTimeFromSeconds({ seconds })));
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') return;
    editorLog.error('倒放失败:', error);
    toast.error('倒放失败', {
      description: isQuotaExceededError({ error }) ? '浏览器存储空间不足' : errorMessage(error),
    });
  } finally {
    useReverseJob.setState({ job: null });
  }
}
