import { useRef } from 'react';
import { type EditableValue, useEditableValue } from '@/kit/number/useEditableValue';
import { useEditor } from '../../core/hooks/useEditor';
import type { CanvasSize } from '../../model/project';
import { formatNumber } from '../../params/formatNumber';
import { sameCanvasSize } from './canvasPresets';

/** The browser makes no square canvas with a longer side. */
const MAX_CANVAS_DIMENSION = 16_384;

export function parseCanvasDimension(text: string): number | undefined {
  const pixels = Math.round(Number(text));
  return pixels > 0 && pixels <= MAX_CANVAS_DIMENSION ? pixels : undefined;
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

  return {
    currentCanvasSize: current,
    canvasSizeMode,
    originalCanvasSize,
    selectPreset: ({ canvasSize }: { canvasSize: CanvasSize }) => choose('preset', canvasSize),
    selectCustom: () => choose('custom', lastCustomCanvasSize ?? current),
    widthDraft: useCanvasDimensionDraft(current.width, width => choose('custom', { ...current, width })),
    heightDraft: useCanvasDimensionDraft(current.height, height => choose('custom', { ...current, height })),
  };
}
