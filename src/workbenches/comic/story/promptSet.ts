import { useStore } from 'zustand';
import { useComic } from '../editor/comicState';
import type { ComicProject, ComicPromptSet } from '../records';
import { comicConfigs } from './config';
import { resolveComicPromptSet } from './resolvePromptSet';

/** By the overrides that they were made with. */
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
  // The site's answer comes while the workbench is open.
  useStore(comicConfigs);
  return useComic(comicPromptSet);
}
