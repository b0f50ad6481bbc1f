import { type FormEvent, type ReactNode, useEffect, useRef } from 'react';
import { confirmDialog } from '../dialogs/confirmDialog';

/** Dialogs that are open on texts which nothing keeps, by what they are called. */
const unsaved = new Map<Element, string>();

/** What the user has written and would lose with the page. */
export const unsavedTexts = (): string[] => [...unsaved.values()];

const textFields = 'textarea, [contenteditable=true]';

const textOf = (field: Element) =>
  field instanceof HTMLTextAreaElement ? field.value : (field.textContent ?? '');

const hasText = (panel: Element) =>
  [...panel.querySelectorAll(textFields)].some(field => textOf(field).trim());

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
  const isAsking = useRef(false);
  useEffect(() => {
    if (!isWatching) return;
    return () => {
      if (panel.current) unsaved.delete(panel.current);
    };
  }, [isWatching]);
  const hasSome = () => panel.current !== null && unsaved.has(panel.current) && hasText(panel.current);

  return {
    hasSome,
    notice({ target, currentTarget }: FormEvent) {
      // What is written in a dialog opened from this one arrives here too.
      const isOwn = target instanceof Element && currentTarget.contains(target) && target.matches(textFields);
      if (!isWatching || !isOwn) return;
      panel.current = currentTarget;
      if (hasText(currentTarget))
        unsaved.set(currentTarget, typeof label === 'string' ? label : '未保存的内容');
      else unsaved.delete(currentTarget);
    },
    async mayGo(): Promise<boolean> {
      if (!hasSome()) return true;
      if (isAsking.current) return false;
      isAsking.current = true;
      const givesUp = await confirmDialog({
        title: '放弃写的内容？',
        message: '还没有保存或提交，关闭后就没有了。',
        confirmLabel: '放弃',
        cancelLabel: '继续编辑',
      });
      isAsking.current = false;
      return givesUp;
    },
  };
}
