import { useRef } from 'react';
import { prefersReducedMotion } from '@/kit/reducedMotion';
import { deleteMessage } from '../../conversation/messageActions';

/** Deletes a message once its bubble has faded away. */
export function useExit(key: string) {
  const ref = useRef<HTMLElement>(null);
  function exit() {
    const fading = ref.current?.animate(
      { opacity: 0, transform: 'scale(0.96)' },
      { duration: prefersReducedMotion() ? 0 : 180, easing: 'ease-in', fill: 'forwards' },
    );
    if (fading) fading.onfinish = () => deleteMessage(key);
  }
  return { ref, exit };
}
