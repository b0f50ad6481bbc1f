import type { Scene } from '../../model/project';
import { listElements } from '../../model/tracks';

/** Loads the fonts that the first frame needs. A missing one is replaced by another, and fails nothing. */
export async function loadProjectFonts({ scenes }: { scenes: readonly Scene[] }): Promise<void> {
  const families = scenes
    .flatMap(({ tracks }) => listElements(tracks))
    .flatMap(({ element }) => (element.type === 'text' && element.params.fontFamily) || []);
  await Promise.allSettled(
    [...new Set(families)].map(family => document.fonts.load(`16px ${JSON.stringify(family)}`)),
  );
}
