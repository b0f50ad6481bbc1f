import type { MediaManager } from '../../core/managers/MediaManager';
import type { FrameSource } from '../../render/tree/pictures';
import { toast } from '../../ui/toast';

/** Opening such a file for every frame would hold up all the other clips. */
const RETRY_AFTER_MS = 5000;

/** The preview goes on without a film that can't be decoded, and the user hears of it once. An export must fail instead. */
export function forgivingFrames(frames: FrameSource, media: Pick<MediaManager, 'getAssets'>): FrameSource {
  const failedAt = new WeakMap<Blob, number>();
  const told = new WeakSet<Blob>();

  function tell(file: Blob, description: string): null {
    const asset = media.getAssets().find(each => each.file === file);
    if (asset && !told.has(file)) toast.warning(`无法预览「${asset.name}」`, { description });
    told.add(file);
    return null;
  }

  return {
    releaseSink: sink => frames.releaseSink(sink),
    async getFrameAt(request) {
      const { file } = request;
      if (performance.now() - (failedAt.get(file) ?? Number.NEGATIVE_INFINITY) < RETRY_AFTER_MS) return null;
      try {
        const frame = await frames.getFrameAt(request);
        return frame === null ? tell(file, '文件不完整或已损坏，部分画面无法显示。') : frame;
      } catch {
        failedAt.set(file, performance.now());
        return tell(file, '文件已损坏或编码格式不受支持，预览已跳过该片段。请转为 H.264 MP4 后重新导入。');
      }
    },
  };
}
