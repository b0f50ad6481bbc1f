import { type FormEvent, type ReactNode, useEffect, useRef } from 'react';
import { confirmDialog } from '../dialogs/confirmDialog';
import { useOneQuestion } from '../dialogs/useOneQuestion';
import { zLayers } from '../zLayers';

/** Open dialogs in which something was written that nothing keeps, by what they are called. */
const written = new Map<Element, string>();

/** A field of one line is guarded if it says so, and then also whether its text is saved. */
const textFields = 'textarea, [contenteditable=true], [data-guarded]';

const typedText = (field: Element) =>
  field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement
    ? field.value
    : (field.textContent ?? '');

const hasText = (panel: Element) =>
  [...panel.querySelectorAll(textFields)].some(
    field => !field.matches('[data-guarded=saved]') && typedText(field).trim(),
  );

const unsavedLabels = () => [...written].flatMap(([panel, label]) => (hasText(panel) ? label : []));

export const hasUnsavedTexts = () => unsavedLabels().length > 0;

/** Asks before all dialogs go at once, with the window or for another screen. */
export async function mayDropTexts(): Promise<boolean> {
  const labels = unsavedLabels();
  if (labels.length === 0) return true;
  const givesUp = await confirmDialog({
    title: '放弃未保存的内容？',
    message: `这些内容还没有保存或提交，离开后可能丢失：${labels.join('、')}`,
    confirmLabel: '放弃',
    cancelLabel: '继续编辑',
    zIndex: zLayers.BLOCKER + 20,
  });
  // Or the browser would ask again.
  if (givesUp) written.clear();
  return givesUp;
}

interface Options {
  isWatching: boolean;
  label: ReactNode;
}

/**
 * Longer texts in a dialog go when they were sent or the user says so, and Escape says nothing of the kind. A name or a
 * number is soon typed again.
 */
export function useUnsavedTexts({ isWatching, label }: Options) {
  const panel = useRef<Element>(null);
  const askOnce = useOneQuestion();
  useEffect(() => {
    if (!isWatching) return;
    return () => {
      if (panel.current) written.delete(panel.current);
    };
  }, [isWatching]);
  const hasSome = () => panel.current !== null && written.has(panel.current) && hasText(panel.current);

  return {
    hasSome,
    notice({ target, currentTarget }: FormEvent) {
      // Input in a dialog that was opened from this one arrives here too.
      const isOwn = target instanceof Element && currentTarget.contains(target) && target.matches(textFields);
      if (!isWatching || !isOwn) return;
      panel.current = currentTarget;
      written.set(currentTarget, typeof label === 'string' ? label : '未保存的内容');
    },
    async mayGo(): Promise<boolean> {
      if (!hasSome()) return true;
      const givesUp = await askOnce(() =>
        confirmDialog({
          title: '放弃未保存的内容？',
          message: '这些内容还没有保存或提交，关闭后会丢失。',
          confirmLabel: '放弃',
          cancelLabel: '继续编辑',
        }),
      );
      return givesUp === true;
    },
  };
}
