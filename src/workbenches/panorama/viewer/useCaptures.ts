/*
 * Runs the captures of a viewer and sends the resulting pictures out as window events. Both
 * actions pass through `whileBusy`, which shows a message, lets the page draw it, does the work
 * and reports failures.
 */
import { useState } from 'react';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import type { PanoramaMode } from '../records';
import type { CaptureFrame } from './records';
import type { Capture } from './stage';

const log = createLog('PanoramaViewer');

interface Camera {
  captureCurrentView(frame: CaptureFrame): Promise<string | undefined>;
  captureFourViews(): Promise<Capture[]>;
}

/** Sends views to the canvas, one at a time. */
export function useCaptures(sourceNodeId: string, panoramaMode: PanoramaMode, camera: Camera | undefined) {
  const [frame, setFrame] = useState<CaptureFrame>('none');
  const [busy, setBusy] = useState<string>();

  async function whileBusy(text: string, work: (camera: Camera) => Promise<void>) {
    // A request is dropped, not queued, when there is no camera or another capture is shown as
    // running.
    if (!camera || busy) return;
    setBusy(text);
    // What the user reads is drawn before the scene keeps the page.
    await new Promise(resolve => setTimeout(resolve, 50));
    try {
      await work(camera);
    } catch (error) {
      log.error('截图失败', error);
      toast.error(`截图失败：${errorMessage(error)}`);
    } finally {
      // Runs after failures too, so an error doesn't leave the controls blocked.
      setBusy(undefined);
    }
  }

  return {
    ...{ frame, setFrame, busy },
    takeCurrent: () =>
      whileBusy('正在截图…', async camera => {
        const imageUrl = await camera.captureCurrentView(frame);
        // A scene that was disposed in the meantime yields no picture, and then neither an event
        // nor a success message follows.
        if (!imageUrl) return;
        sendWindowEvent('orvex_create_panorama_capture_node', {
          ...{ sourceNodeId, imageUrl, mode: 'current', panoramaMode, captureFrame: frame },
        });
        toast.success('当前视角截图 → 画布新图片节点');
      }),
    takeFour: () =>
      whileBusy('正在截取四个视角…', async camera => {
        const captures = await camera.captureFourViews();
        // An empty list is the disposed scene's answer here.
        if (captures.length === 0) return;
        sendWindowEvent('orvex_create_panorama_capture_node', { sourceNodeId, captures });
        toast.success('四个视角 → 画布新图片节点');
      }),
  };
}
