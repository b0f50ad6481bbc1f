import { useEffect, useRef, useState } from 'react';
import { useEditor } from '../../core/hooks/useEditor';
import { videoFrameCache } from '../../media/video/videoFrameCache';
import type { ProjectSettings } from '../../model/project';
import { CanvasRenderer } from '../../render/CanvasRenderer';
import { everyFrame } from '../everyFrame';
import styles from '../preview.module.css';
import { usePreviewViewport } from '../viewport/usePreviewViewport';
import { forgivingFrames } from './forgivingFrames';
import { createRenderStep } from './renderStep';

/** The frame under the playhead. */
export function PreviewPicture({ settings: { canvasSize, fps, background } }: { settings: ProjectSettings }) {
  const editor = useEditor();
  const { sceneLeft, sceneTop, sceneWidth, sceneHeight } = usePreviewViewport();
  const sceneRef = useRef<HTMLDivElement>(null);
  const [renderStep] = useState(() => createRenderStep(editor));
  const [frames] = useState(() => forgivingFrames(videoFrameCache, editor.media));

  useEffect(() => {
    const renderer = new CanvasRenderer({ ...canvasSize, fps, frames });
    const canvas = renderer.getOutputCanvas();
    sceneRef.current?.append(canvas);
    // A failure is left unhandled, which reports it to the studio.
    const stop = everyFrame(() => void renderStep(renderer));
    return () => {
      stop();
      canvas.remove();
    };
  }, [renderStep, frames, canvasSize, fps]);

  return (
    <div
      ref={sceneRef}
      className={styles.scene}
      style={{
        left: sceneLeft,
        top: sceneTop,
        width: sceneWidth,
        height: sceneHeight,
        background: background.type === 'color' ? background.color : 'transparent',
      }}
    />
  );
}
