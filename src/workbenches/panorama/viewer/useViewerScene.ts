import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { addCaptures, type CapturesOfScene } from '@/canvas/view/results/captures';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { currentProject, hasLeftProject } from '@/projects/open/openProject';
import type { PanoramaMode } from '../records';
import type { CaptureFrame, PanoramaViewerState } from './records';
import type { Capture } from './stage';

const log = createLog('PanoramaViewer');

/** The props of both modes of the viewer. */
export interface ViewerProps {
  viewer: PanoramaViewerState;
  isMirrored: boolean;
  canEdit: boolean;
  onMirror(isMirrored: boolean): void;
}

/** The functions that both scenes have. */
interface ViewerScene {
  resetView(): void;
  setMirrored(isMirrored: boolean): void;
  captureCurrentView(frame: CaptureFrame): Promise<string | undefined>;
  captureFourViews(): Promise<Capture[]>;
  dispose(): void;
}

interface SceneOptions<Scene> {
  /** The key of the scene, which is rebuilt when the key changes. */
  key: string;
  open(element: HTMLElement, showHud: (text: string) => void): Promise<Scene>;
  onFailure(error: unknown): void;
}

/**
 * Keeps a scene in an element. A scene that has loaded too late is released at once; captures under way are still
 * completed.
 */
function useScene<Scene extends ViewerScene>(
  stage: RefObject<HTMLElement | null>,
  capturing: RefObject<Promise<void> | undefined>,
  { key, ...options }: Omit<SceneOptions<Scene>, 'open'> & { open(element: HTMLElement): Promise<Scene> },
): { scene?: Scene; error?: string } {
  const [state, setState] = useState<{ key: string; scene?: Scene; error?: string }>({ key: '' });
  const open = useEffectEvent(options.open);
  const report = useEffectEvent(options.onFailure);
  useEffect(() => {
    const element = stage.current;
    if (!element) return;
    let isCurrent = true;
    let built: Scene | undefined;
    open(element).then(
      scene => {
        if (!isCurrent) return scene.dispose();
        built = scene;
        setState({ key, scene });
      },
      error => {
        if (!isCurrent) return;
        report(error);
        setState({ key, error: '全景场景初始化失败' });
      },
    );
    return () => {
      isCurrent = false;
      void Promise.resolve(capturing.current).then(() => built?.dispose());
    };
  }, [key, stage, capturing]);
  return state.key === key ? state : {};
}

/** The scene of one mode, with the state and actions for the viewer's shell. */
export function useViewerScene<Scene extends ViewerScene>(
  panoramaMode: PanoramaMode,
  { viewer, isMirrored, canEdit, onMirror }: ViewerProps,
  { open, ...options }: SceneOptions<Scene>,
) {
  const stage = useRef<HTMLDivElement>(null);
  const hud = useRef<HTMLOutputElement>(null);
  const capturing = useRef<Promise<void>>(undefined);
  const [busy, setBusy] = useState<string>();
  const [frame, setFrame] = useState<CaptureFrame>('none');
  const { scene, error } = useScene(stage, capturing, {
    ...options,
    // Written to the element, as React needn't draw at each step of a drag.
    open: element =>
      open(element, text => {
        if (hud.current) hud.current.textContent = text;
      }),
  });

  /** Takes pictures and sends them to the canvas, one capture at a time. */
  async function capture(
    text: string,
    done: string,
    take: (scene: Scene) => Promise<Partial<CapturesOfScene> | undefined>,
  ) {
    if (!scene || busy) return;
    const projectId = currentProject()?.id;
    setBusy(text);
    // Lets the page show the message before the scene blocks it.
    await new Promise(resolve => setTimeout(resolve, 50));
    try {
      const taken = await take(scene);
      if (!taken || hasLeftProject(projectId, '截图')) return;
      if (await addCaptures({ sourceNodeId: viewer.nodeId, ...taken })) toast.success(done);
    } catch (failure) {
      log.error('截图失败', failure);
      toast.failure('截图失败', failure);
    } finally {
      setBusy(undefined);
    }
  }

  const shell = {
    stage,
    hud,
    error,
    busy,
    frame,
    isMirrored,
    isReady: Boolean(scene),
    canCapture: canEdit,
    onFrame: setFrame,
    onReset: () => scene?.resetView(),
    onMirror() {
      scene?.setMirrored(!isMirrored);
      onMirror(!isMirrored);
    },
    onCapture() {
      capturing.current = capture('正在截图…', '当前视角截图 → 画布新图片节点', async shown => {
        const imageUrl = await shown.captureCurrentView(frame);
        return imageUrl ? { imageUrl, mode: 'current', panoramaMode, captureFrame: frame } : undefined;
      });
    },
    onCaptureFour() {
      capturing.current = capture('正在截取四个视角…', '四个视角 → 画布新图片节点', async shown => {
        const captures = await shown.captureFourViews();
        return captures.length > 0 ? { captures } : undefined;
      });
    },
  };
  return { scene, shell };
}
