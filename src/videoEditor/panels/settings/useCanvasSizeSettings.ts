import { useRef } from 'react';
import { type EditableValue, useEditableValue } from '@/kit/number/useEditableValue';
import { useEditor } from '../../core/hooks/useEditor';
import { fitTypedSide } from '../../model/encodableSize';
import type { CanvasSize } from '../../model/project';
import { formatNumber } from '../../params/formatNumber';
import { toast } from '../../ui/toast';
import { sameCanvasSize } from './canvasPresets';

export function parseCanvasDimension(text: string): number | undefined {
  const pixels = Math.round(Number(text));
  return pixels > 0 && Number.isFinite(pixels) ? pixels : undefined;
}

/** Unlike other numbers it isn't shown while it is typed: the picture would pass through 1, 12 and 128 pixels. */
export function useCanvasDimensionDraft(value: number, commit: (pixels: number) => void): EditableValue {
  const draft = useRef(value);
  function reset() {
    draft.current = value;
  }
  return useEditableValue({
    displayValue: formatNumber({ value, fractionDigits: 0 }),
    parse: parseCanvasDimension,
    onPreview(pixels) {
      draft.current = pixels;
    },
    onCommit: () => draft.current !== value && commit(draft.current),
    onCancel: reset,
    onStartEditing: reset,
  });
}

/** Each choice is one step of the history, and one that changes nothing is none. */
export function useCanvasSizeSettings() {
  const { project } = useEditor();
  const {
    canvasSize: current,
    canvasSizeMode = 'preset',
    lastCustomCanvasSize,
    originalCanvasSize = null,
  } = useEditor(editor => editor.project.getActive().settings);

  function choose(mode: typeof canvasSizeMode, { width, height }: CanvasSize) {
    const canvasSize = { width, height };
    const settings = {
      ...(!sameCanvasSize(canvasSize, current) && { canvasSize }),
      ...(mode !== canvasSizeMode && { canvasSizeMode: mode }),
      ...(mode === 'custom' &&
        !sameCanvasSize(canvasSize, lastCustomCanvasSize) && { lastCustomCanvasSize: canvasSize }),
    };
    if (Object.keys(settings).length > 0) project.updateSettings({ settings });
  }

  /** Tells the user at once of a size that no MP4 can hold, and not when the finished cut is exported. */
  function chooseTyped(typed: CanvasSize, fitted: CanvasSize) {
    choose('custom', fitted);
    if (!sameCanvasSize(typed, fitted))
      toast.info(`画布已调整为 ${fitted.width} × ${fitted.height}`, {
        description: `MP4 不支持 ${typed.width} × ${typed.height} 的画面`,
        id: 'canvas-size',
      });
  }

  function chooseWidth(typed: number) {
    const [width, height] = fitTypedSide(typed, current.height);
    chooseTyped({ ...current, width: typed }, { width, height });
  }

  function chooseHeight(typed: number) {
    const [height, width] = fitTypedSide(typed, current.width);
    chooseTyped({ ...current, height: typed }, { width, height });
  }

  return {
    currentCanvasSize: current,
    canvasSizeMode,
    originalCanvasSize,
    selectPreset: ({ canvasSize }: { canvasSize: CanvasSize }) => choose('preset', canvasSize),
    selectCustom: () => choose('custom', lastCustomCanvasSize ?? current),
    widthDraft: useCanvasDimensionDraft(current.width, chooseWidth),
    heightDraft: useCanvasDimensionDraft(current.height, chooseHeight),
  };
}
