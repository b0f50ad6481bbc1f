import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import type { BaseSource } from '../records';
import { cropRegion } from '../scene/cropFrame';
import {
  cropScene,
  type ExportedImage,
  exportImage,
  type Orientation,
  orientScene,
  readBaseSource,
} from '../scene/output';
import type { EditorScene } from './scene';
import { setActiveTool } from './toolMode';

const log = createLog('ImageEditor');

const turnTexts = { rotate90: '正在旋转…', flipH: '正在镜像…', flipV: '正在镜像…' };

/** Creates the commands for the whole picture. Each takes a moment, and changes nothing if it fails. */
export function createPictureCommands(scene: EditorScene, startWith: (base: BaseSource) => void) {
  const { canvas, state } = scene;

  async function whileBusy<Result>(busy: string, failure: string, work: () => Promise<Result>) {
    if (state.getState().busy) return undefined;
    state.setState({ busy });
    try {
      await scene.drawn;
      const result = await work();
      return canvas.disposed ? undefined : result;
    } catch (error) {
      // The user has closed the editor in the meantime.
      if (canvas.disposed) return undefined;
      log.error(failure, error);
      toast.error(failure);
      return undefined;
    } finally {
      state.setState({ busy: undefined });
    }
  }

  const rebuildBase = (busy: string, failure: string, render: () => Blob | Promise<Blob>) =>
    whileBusy(busy, failure, async () => {
      const base = await readBaseSource(await render());
      if (!canvas.disposed) startWith(base);
    });

  function orient(orientation: Orientation) {
    setActiveTool(scene, 'move');
    canvas.discardActiveObject();
    return rebuildBase(turnTexts[orientation], '旋转或镜像失败，图片没有改变', () =>
      orientScene(scene, orientation),
    );
  }

  return {
    async applyCrop() {
      const region = cropRegion(canvas);
      setActiveTool(scene, 'move');
      if (region) await rebuildBase('正在裁剪…', '裁剪失败，图片没有改变', () => cropScene(scene, region));
    },
    handleRotate: () => orient('rotate90'),
    handleFlip: (axis: 'H' | 'V') => orient(`flip${axis}`),
    replaceBase: (file: Blob) => rebuildBase('正在打开图片…', '图片无法读取，请换一张', () => file),

    /**
     * Exports the picture and waits until `keep` has stored it. The editor is locked meanwhile, as later changes would
     * be missing in the result. Nothing when it fails, which the user is told.
     */
    exportImage: <Kept>(keep: (image: ExportedImage) => Promise<Kept>) =>
      whileBusy('正在导出…', '导出失败，请重试', async () => {
        const { exportSize } = state.getState();
        setActiveTool(scene, 'move');
        canvas.discardActiveObject();
        const image = await exportImage(scene, exportSize);
        return canvas.disposed ? undefined : keep(image);
      }),
  };
}
