/*
 * Holds the user's cover settings and turns them into export options. The hook keeps the raw
 * choices, and `resolveExportCover` derives from them on each render what the export gets, and
 * whether a picture is still to be chosen.
 */
import { useState } from 'react';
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

/**
 * Gives a time or a picture, never both. A missing picture yields the same empty options as no
 * cover at all, so callers must look at `isMissingImage` to tell them apart.
 */
export function resolveExportCover({ isEnabled, source, coverTime, image }: CoverState): {
  exportCover: Pick<ExportOptions, 'coverTime' | 'coverImage'>;
  isMissingImage: boolean;
} {
  if (!isEnabled) return { exportCover: {}, isMissingImage: false };
  if (source === 'frame') return { exportCover: { coverTime }, isMissingImage: false };
  // A picture chosen from local files doesn't count while the source is the canvas: that gives
  // `isMissingImage`, and returning to local files clears it.
  if (image?.from === source) return { exportCover: { coverImage: image.blob }, isMissingImage: false };
  return { exportCover: {}, isMissingImage: true };
}

export type ExportCover = ReturnType<typeof useExportCover>;

export function useExportCover() {
  const { timeline } = useEditor();
  const fps = useEditor(({ project }) => project.getActiveOrNull()?.settings.fps ?? DEFAULT_FPS);
  const [isEnabled, setIsEnabled] = useState(false);
  const [source, setSource] = useState<ExportCoverSource>('frame');
  const [coverTime, setCoverTime] = useState(() => timeline.getShownFrameTime());
  const [image, setImage] = useState<CoverImage>();
  return {
    isEnabled,
    setIsEnabled,
    source,
    setSource,
    coverTime,
    setCoverTime,
    // Reads the playhead when called, not when rendered.
    setCoverToPlayhead: () => setCoverTime(timeline.getShownFrameTime()),
    /** A picture that was chosen for another source waits until the user returns to that source. */
    image: image?.from === source ? image : undefined,
    setImage,
    fps,
    ...resolveExportCover({ isEnabled, source, coverTime, image }),
  };
}
