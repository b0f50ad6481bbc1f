/*
 * Describes the built-in transitions as plain data and enters them in one registry under their
 * `type`. Importing the module is enough to fill it: the call at the end runs once the list and
 * the registry exist, so it has to stay below both.
 */
import { DefinitionRegistry } from '../../model/definitionRegistry';

export type WipeDirection = 'left' | 'right' | 'up' | 'down';

/**
 * `kind` decides which further field there is. Several types may share one: `dip-black` and
 * `dip-white` differ in `color` alone.
 */
export type TransitionDefinition = { type: string; name: string; keywords: string[] } & (
  | { kind: 'dissolve' }
  | { kind: 'dip'; color: string }
  | { kind: 'wipe'; direction: WipeDirection }
);

/**
 * The key comes from the direction, so 'left' gives `wipe-left`. Renaming a direction also changes
 * the type it is looked up by.
 */
function wipe(direction: WipeDirection, name: string): TransitionDefinition {
  return { type: `wipe-${direction}`, name, keywords: ['wipe', direction, '划像'], kind: 'wipe', direction };
}

export const TRANSITION_DEFINITIONS: readonly TransitionDefinition[] = [
  { type: 'dissolve', name: '叠化', keywords: ['dissolve', 'crossfade', '叠化'], kind: 'dissolve' },
  { type: 'dip-black', name: '淡入黑', keywords: ['dip', 'black', '黑场'], kind: 'dip', color: '#000000' },
  { type: 'dip-white', name: '淡出白', keywords: ['dip', 'white', '白场'], kind: 'dip', color: '#ffffff' },
  wipe('left', '向左划像'),
  wipe('right', '向右划像'),
  wipe('up', '向上划像'),
  wipe('down', '向下划像'),
];

/** A cut written by a newer editor may name types that aren't here. Those stay stored and are never drawn. */
export const transitionRegistry = new DefinitionRegistry<TransitionDefinition>('transition');

export function registerTransitions(): void {
  for (const definition of TRANSITION_DEFINITIONS) {
    // A repeated call leaves the entries that are already there untouched.
    if (!transitionRegistry.has(definition.type))
      transitionRegistry.register({ key: definition.type, definition });
  }
}

registerTransitions();
