import { useRef } from 'react';

/**
 * For questions about leaving. Escape answers the one that is open, and doesn't ask it again: whoever asks meanwhile
 * gets nothing, and stays.
 */
export function useOneQuestion() {
  const isAsking = useRef(false);
  return async <Answer>(ask: () => Promise<Answer>): Promise<Answer | undefined> => {
    if (isAsking.current) return undefined;
    isAsking.current = true;
    return ask().finally(() => {
      isAsking.current = false;
    });
  };
}
