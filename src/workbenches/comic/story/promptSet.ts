import { useStore } from 'zustand';
import { useComic } from '../editor/comicState';
import type { ComicProject, ComicPromptSet } from '../records';
import { comicConfigs } from './config';
import { resolveComicPromptSet } from './resolvePromptSet';

/** The resolved sets, by the overrides that each was made with. */
let sets = new WeakMap<object, ComicPromptSet>();
comicConfigs.subscribe(() => {
  sets = new WeakMap();
});

/** Prompt texts and styles as this comic uses them. The same overrides give the same set. */
export function comicPromptSet({ promptOverrides }: Pick<ComicProject, 'promptOverrides'>): ComicPromptSet {
  let set = sets.get(promptOverrides);
  if (!set) {
    const { served, cached } = comicConfigs.getState();
    set = resolveComicPromptSet(served, cached, promptOverrides);
    sets.set(promptOverrides, set);
  }
  return set;
}

export function useComicPromptSet(): ComicPromptSet {
  // Draws the component again when the site's answer arrives.
  useStore(comicConfigs);
  return useComic(comicPromptSet);
}
