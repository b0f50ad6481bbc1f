import { isRecord } from '@/common/isRecord';
import { settingsKeys } from '@/common/settings';
import { sendWindowEvent } from '@/common/windowEvents';
import {
  type LocalRecipe,
  RECIPE_CATEGORIES,
  type Recipe,
  type RecipeRecord,
} from '@/library/recipes/records';
import { createSettingsList } from '@/storage/settingsList';

const isNamed = (value: unknown): value is Record<string, unknown> =>
  isRecord(value) &&
  typeof value.id === 'string' &&
  typeof value.name === 'string' &&
  typeof value.timestamp === 'number';

const isPlazaRecipe = (value: unknown): value is RecipeRecord =>
  isNamed(value) && typeof value.templateId === 'string';

const isStoredLocalRecipe = (value: unknown): value is LocalRecipe =>
  isNamed(value) && value.source === 'local' && isRecord(value.chain) && Array.isArray(value.chain.nodes);

/** For showing only: another version may know the category. */
const withKnownCategory = <Stored extends Recipe>(recipe: Stored): Stored =>
  RECIPE_CATEGORIES.includes(recipe.category) ? recipe : { ...recipe, category: '其他' };

const newId = (prefix: string, time: number) =>
  `${prefix}${time.toString(36)}_${Math.random().toString(36).slice(2, 8)}`;

type NewPlazaRecipe = Omit<RecipeRecord, 'id' | 'timestamp' | 'invalid'>;
type NewLocalRecipe = Omit<LocalRecipe, 'id' | 'timestamp' | 'source'>;

/** The user's recipes: bookmarks of plaza works, and chains that lie on this machine. A change starts from what is stored. */
export function createRecipeStore({ now = Date.now } = {}) {
  const plaza = createSettingsList(settingsKeys.recipes, isPlazaRecipe);
  const local = createSettingsList(settingsKeys.localRecipes, isStoredLocalRecipe);
  const listPlaza = () => plaza.read().map(withKnownCategory);
  const listLocal = () => local.read().map(withKnownCategory);
  const announce = () => sendWindowEvent('orvex_asset_recipes_changed');

  /** Each list is written only when it holds one of the recipes. */
  function patch(ids: readonly string[], change: Partial<Recipe>) {
    const isMeant = ({ id }: Recipe) => ids.includes(id);
    const [recipes, locals] = [plaza.read(), local.read()];
    const changed = <Stored extends Recipe>(recipe: Stored) =>
      isMeant(recipe) ? { ...recipe, ...change } : recipe;
    if (recipes.some(isMeant)) plaza.write(recipes.map(changed));
    if (locals.some(isMeant)) local.write(locals.map(changed));
    if ([...recipes, ...locals].some(isMeant)) announce();
  }

  return {
    list: (): Recipe[] => [...listPlaza(), ...listLocal()],
    findByTemplateId: (templateId: string) => listPlaza().find(recipe => recipe.templateId === templateId),

    /** Answers the recipe that is already there for the same work. */
    add(fields: NewPlazaRecipe): { recipe: RecipeRecord; duplicate: boolean } {
      const recipes = plaza.read();
      const earlier = recipes.find(({ templateId }) => templateId === fields.templateId);
      if (earlier) return { recipe: earlier, duplicate: true };
      const timestamp = now();
      const recipe = { ...fields, id: newId('recipe_', timestamp), timestamp };
      if (!plaza.write([...recipes, recipe])) {
        plaza.dropUnstored();
        throw new Error('当前环境无法保存资产配方');
      }
      announce();
      return { recipe, duplicate: false };
    },

    /** Fails when it can't be stored: what the user keeps must outlive the page. */
    addLocal(fields: NewLocalRecipe): LocalRecipe {
      const before = local.read();
      const timestamp = now();
      const recipe: LocalRecipe = {
        ...fields,
        source: 'local',
        id: newId('lrecipe_', timestamp),
        timestamp,
      };
      if (!local.write([...before, recipe])) {
        local.write(before);
        throw new Error('当前环境无法保存资产配方');
      }
      announce();
      return recipe;
    },

    rename: (id: string, name: string, pinyinPrefix: string) => patch([id], { name, pinyinPrefix }),
    setCategory: (ids: readonly string[], category: string) => patch(ids, { category }),
    markInvalid: (id: string, reason: string) => patch([id], { invalid: { reason, at: now() } }),
    clearInvalid: (id: string) => patch([id], { invalid: undefined }),

    remove(ids: readonly string[]) {
      const isGone = ({ id }: Recipe) => ids.includes(id);
      const [recipes, locals] = [plaza.read(), local.read()];
      if (recipes.some(isGone)) plaza.write(recipes.filter(recipe => !isGone(recipe)));
      if (locals.some(isGone)) local.write(locals.filter(recipe => !isGone(recipe)));
      if ([...recipes, ...locals].some(isGone)) announce();
    },
  };
}

export const recipeStore = createRecipeStore();
