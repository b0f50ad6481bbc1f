import type { Scene } from '../../model/project';
import { listElements } from '../../model/tracks';

/** So that the first frame is drawn with the right fonts. One that is missing falls back, and fails nothing. */
export async function loadProjectFonts({ scenes }: { scenes: readonly Scene[] }): Promise<void> {
  const families = scenes
    .flatMap(scene => listElements(scene))
    .flatMap(({ element }) => (element.type === 'text' && element.params.fontFamily) || []);
  await Promise.allSettled(
    [...new Set(families)].map(family => document.fonts.load(`16px ${JSON.stringify(family)}`)),
  );
}
