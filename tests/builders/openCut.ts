import { EditorCore } from '@/videoEditor/core/EditorCore';
import { useTimelineSettingsStore } from '@/videoEditor/core/stores/timelineSettingsStore';
import type { MediaAsset } from '@/videoEditor/model/media';
import { cutProject, type GivenCut } from './cut';

// Node has no canvas. There, all texts are measured alike.
if (typeof OffscreenCanvas === 'undefined') {
  const context = { measureText: () => ({ width: 100, fontBoundingBoxAscent: 18 }), save() {}, restore() {} };
  Object.assign(globalThis, {
    OffscreenCanvas: class {
      getContext = () => context;
    },
  });
}

export interface GivenOpenCut extends GivenCut {
  assets?: MediaAsset[];
  /** Both are on by default, as in the page. */
  magnet?: boolean;
  linkage?: boolean;
}

/** A new core with a cut that is open in memory only: autosave is stopped, so no storage is needed. */
export function openCut({
  assets = [],
  magnet = true,
  linkage = true,
  ...cut
}: GivenOpenCut = {}): EditorCore {
  EditorCore.reset();
  const editor = EditorCore.getInstance();
  const project = cutProject(cut);
  editor.save.stop();
  useTimelineSettingsStore.setState({ mainTrackMagnetEnabled: magnet, linkageEnabled: linkage });
  editor.project.setActiveProject({ project });
  editor.scenes.setScenes({ scenes: project.scenes, activeSceneId: project.currentSceneId });
  editor.media.setAssets({ assets });
  return editor;
}

export const tracksOf = (editor: EditorCore) => editor.scenes.getActiveScene().tracks;
