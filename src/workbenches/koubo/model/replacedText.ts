import type { KouboOutputs } from '../records';

interface Standing {
  text: string;
  /** The script that was last written there. */
  seen?: Partial<KouboOutputs['script']>;
  /** The text that can be had again now. */
  replaced: string;
}

/**
 * The text that can be had again once `next` stands there. What a text model has written gives way without taking that
 * place: the user's own words stay to be had, however often he has them rewritten.
 */
export function replacedText({ text, seen, replaced }: Standing, next?: string): string {
  const isModels = seen?.isRewritten === true && seen.text === text;
  return isModels && replaced.trim() && replaced !== next ? replaced : text;
}
