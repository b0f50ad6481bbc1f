import { create } from 'zustand';
import { useEditor } from '../../core/hooks/useEditor';
import { DEFAULT_FPS } from '../../model/defaults';
import type { ExportOptions } from '../../model/exports';
import type { MediaTime } from '../../model/time';

export type ExportCoverSource = 'frame' | 'local' | 'canvas';

export interface CoverImage {
  blob: Blob;
  name: string;
  from: Exclude<ExportCoverSource, 'frame'>;
}

interface CoverState {
  isEnabled: boolean;
  source: ExportCoverSource;
  coverTime: MediaTime;
  image?: CoverImage;
}

export function resolveExportCover({ isEnabled, source, coverTime, image }: CoverState): {
  exportCover: Pick<ExportOptions, 'coverTime' | 'coverImage'>;
  isMissingImage: boolean;
} {
  if (!isEnabled) return { exportCover: {}, isMissingImage: false };
  if (source === 'frame') return { exportCover: { coverTime }, isMissingImage: false };
  if (image?.from === source) return { exportCover: { coverImage: image.blob }, isMissingImage: false };
  return { exportCover: {}, isMissingImage: true };
}

/** Outlives the dialog: the same cut in another format has the same cover. */
const useCoverStore = create<CoverState>(() => ({ isEnabled: false, source: 'frame', coverTime: 0 }));

export type ExportCover = ReturnType<typeof useExportCover>;

export function useExportCover() {
  const { timeline } = useEditor();
  const fps = useEditor(({ project }) => project.getActiveOrNull()?.settings.fps ?? DEFAULT_FPS);
  const cover = useCoverStore();
  const change = (part: Partial<CoverState>) => useCoverStore.setState(part);
  const { isEnabled, source, coverTime, image } = cover;
  return {
    isEnabled,
    setIsEnabled: (isEnabled: boolean) => change({ isEnabled }),
    source,
    setSource: (source: ExportCoverSource) => change({ source }),
    coverTime,
    setCoverTime: (coverTime: MediaTime) => change({ coverTime }),
    setCoverToPlayhead: () => change({ coverTime: timeline.getShownFrameTime() }),
    /** A picture that was chosen for another source waits until the user returns to that source. */
    image: image?.from === source ? image : undefined,
    setImage: (image: CoverImage) => change({ image }),
    fps,
    ...resolveExportCover(cover),
  };
}
