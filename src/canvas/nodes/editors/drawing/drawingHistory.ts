import type { Point } from '@/canvas/model/records';
import { type Annotation, fontSizeFor, type TextMark } from './annotations';

/** A text while it is typed. */
export interface TextEntry extends Point {
  value: string;
  /** The index of the text's mark, which counts as selected; null for a new text. */
  index: number | null;
}

export interface Drawing {
  annotations: Annotation[];
  past: Annotation[][];
  future: Annotation[][];
  textEntry: TextEntry | null;
  /** Names the last step when more of its kind are to join it: one drag of a slider is undone at once. */
  coalesce: string | null;
}

export const blankDrawing: Drawing = {
  annotations: [],
  past: [],
  future: [],
  textEntry: null,
  coalesce: null,
};

type Step = Partial<Drawing>;

function step(drawing: Drawing, annotations: Annotation[], coalesce: string | null = null): Step {
  const joinsLast = coalesce !== null && coalesce === drawing.coalesce;
  return {
    annotations,
    coalesce,
    past: joinsLast ? drawing.past : [...drawing.past, drawing.annotations],
    future: [],
  };
}

export const addAnnotation = (drawing: Drawing, mark: Annotation) =>
  step(drawing, [...drawing.annotations, mark]);

export function undo({ annotations, past, future }: Drawing): Step {
  const before = past.at(-1);
  return before
    ? { ...blankDrawing, annotations: before, past: past.slice(0, -1), future: [...future, annotations] }
    : {};
}

export function redo({ annotations, past, future }: Drawing): Step {
  const after = future.at(-1);
  return after
    ? { ...blankDrawing, annotations: after, past: [...past, annotations], future: future.slice(0, -1) }
    : {};
}

export function selectedText({ annotations, textEntry }: Drawing): TextMark | undefined {
  const mark = annotations[textEntry?.index ?? -1];
  return mark?.kind === 'text' ? mark : undefined;
}

export function restyleSelectedText(
  drawing: Drawing,
  style: Partial<Pick<TextMark, 'color' | 'fontSize'>>,
): Step {
  const selected = selectedText(drawing);
  if (!selected) return {};
  const annotations = drawing.annotations.map(mark => (mark === selected ? { ...selected, ...style } : mark));
  return step(drawing, annotations, `${drawing.textEntry?.index} ${Object.keys(style)}`);
}

/** Ends the text entry with what it holds. An emptied text is removed. */
export function commitText(drawing: Drawing & { currentColor: string; currentWidth: number }): Step {
  const { annotations, textEntry, currentColor: color, currentWidth } = drawing;
  const selected = selectedText(drawing);
  const text = textEntry?.value.trim() ?? '';
  const closed = { textEntry: null, coalesce: null };
  if (!textEntry || text === (selected?.text ?? '')) return closed;
  const written: TextMark = {
    kind: 'text',
    x: textEntry.x,
    y: textEntry.y,
    color,
    fontSize: fontSizeFor(currentWidth),
    ...selected,
    text,
  };
  const next = selected
    ? annotations.flatMap(mark => (mark !== selected ? mark : text ? written : []))
    : [...annotations, written];
  return { ...step(drawing, next), ...closed };
}
