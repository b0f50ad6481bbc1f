import { type RefObject, useEffect, useEffectEvent } from 'react';
import { isComposingKey, isTypingTarget } from '@/kit/keys';

/** The elements that have a use of their own for a blank. */
const usesSpace =
  'a, button, summary, audio, video, [role="button"], [role="slider"], [role^="menuitem"], [role="option"]';

/**
 * A blank plays and pauses the result on screen, wherever in the editor's dialog nothing else has a use for it. Results
 * are marked by `data-speech-result`.
 */
export function useSpacePlayback(container: RefObject<HTMLElement | null>): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    const { key, target, ctrlKey, metaKey, altKey, repeat } = event;
    const dialog = container.current?.closest('[role="dialog"]') ?? container.current;
    if (key !== ' ' || ctrlKey || metaKey || altKey || isComposingKey(event) || isTypingTarget(target))
      return;
    if (!(target instanceof Element) || !dialog?.contains(target) || target.closest(usesSpace)) return;
    const players = container.current?.querySelectorAll<HTMLAudioElement>('[data-speech-result] audio') ?? [];
    const player = [...players].find(audio => audio.parentElement?.checkVisibility());
    if (!player) return;
    event.preventDefault();
    event.stopPropagation();
    if (repeat) return;
    if (player.paused) player.play().catch(() => {});
    else player.pause();
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => press(event);
    window.addEventListener('keydown', listen, true);
    return () => window.removeEventListener('keydown', listen, true);
  }, []);
}
