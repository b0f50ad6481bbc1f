/*
 * Keeps a component's list of recipes in step with the store by reading it anew at each change
 * event.
 */
import { useEffect, useState } from 'react';
import { onWindowEvent } from '@/common/windowEvents';
import type { Recipe, RecipeStore } from './records';

export function useRecipes(store: RecipeStore | undefined): readonly Recipe[] {
  const [recipes, setRecipes] = useState(() => store?.list() ?? []);
  // The copy is a new array, so React renders even if the store changed its list in place.
  useEffect(
    () => onWindowEvent('orvex_asset_recipes_changed', () => setRecipes([...(store?.list() ?? [])])),
    [store],
  );
  return recipes;
}
