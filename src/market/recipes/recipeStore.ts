import { failedAt } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { settingsKeys } from '@/common/settings';
import { sendWindowEvent } from '@/common/windowEvents';
import {
  type LocalRecipe,
  RECIPE_CATEGORIES,
  type Recipe,
  type RecipeChain,
  type RecipeRecord,
} from '@/library/recipes/records';
import { getToolboxDB, type SharedPersistence, storePersistence } from '@/storage/collections/databases';
import { createSettingsList } from '@/storage/settingsList';

const log = createLog('recipes');

const isNamed = (value: unknown): value is Record<string, unknown> =>
  isRecord(value) &&
  typeof value.id === 'string' &&
  typeof value.name === 'string' &&
  typeof value.timestamp === 'number';

const isPlazaRecipe = (value: unknown): value is RecipeRecord =>
  isNamed(value) && typeof value.templateId === 'string';

const isStoredLocalRecipe = (value: unknown): value is LocalRecipe =>
  isNamed(value) &&
  value.source === 'local' &&
  (value.chain === undefined || (isRecord(value.chain) && Array.isArray(value.chain.nodes)));

/** For showing only: another version may know the category. */
const withKnownCategory = <Stored extends Recipe>(recipe: Stored): Stored =>
  RECIPE_CATEGORIES.includes(recipe.category) ? recipe : { ...recipe, category: '其他' };

const newId = (prefix: string, time: number) =>
  `${prefix}${time.toString(36)}_${Math.random().toString(36).slice(2, 8)}`;

type NewPlazaRecipe = Omit<RecipeRecord, 'id' | 'timestamp' | 'invalid'>;
type NewLocalRecipe = Omit<LocalRecipe, 'id' | 'timestamp' | 'source'> & { chain: RecipeChain };

interface StoredChain {
  id: string;
  chain: RecipeChain;
}
/** Settings of all kinds share one small store. A recipe that goes makes room for another. */
const settingsAreFull = () => new Error('本机存储空间不足，请删除几个不用的资产配方后重试');

type ChainShelf = Pick<SharedPersistence<StoredChain>, 'put' | 'load' | 'remove'>;

/** A chain has thousands of characters, and the settings store is small. */
const storedChains = storePersistence<StoredChain>(getToolboxDB, 'recipeChains');

/** The user's recipes: bookmarks of plaza works, and chains that lie on this machine. A change starts from what is stored. */
export function createRecipeStore({ now = Date.now, chains = storedChains as ChainShelf | null } = {}) {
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

  /** Moves chains, those of earlier versions out of the settings store. Answers the recipes whose chains are stored. */
  async function moveChains(recipes: readonly LocalRecipe[]): Promise<Set<string>> {
    const moved = new Set<string>();
    for (const { id, chain } of recipes) {
      if (!chain || !chains) continue;
      await chains.put({ id, chain });
      moved.add(id);
    }
    return moved;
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
        throw settingsAreFull();
      }
      announce();
      return { recipe, duplicate: false };
    },

    loadChain: async ({ id, chain }: LocalRecipe) => chain ?? (await chains?.load(id))?.chain,

    /** Fails when it can't be stored: what the user keeps must outlive the page. */
    async addLocal(fields: NewLocalRecipe): Promise<LocalRecipe> {
      const timestamp = now();
      const recipe: LocalRecipe = {
        ...fields,
        source: 'local',
        id: newId('lrecipe_', timestamp),
        timestamp,
      };
      const moved = await moveChains([...local.read(), recipe]).catch(({ cause }: Error) => {
        if ((cause as Error | undefined)?.name !== 'QuotaExceededError')
          throw failedAt('配方内容保存失败', cause);
        throw new Error('磁盘空间不足，请清理后重试', { cause });
      });
      const withoutMoved = (one: LocalRecipe) => (moved.has(one.id) ? { ...one, chain: undefined } : one);
      const before = local.read();
      if (!local.write([...before, recipe].map(withoutMoved))) {
        local.write(before);
        throw settingsAreFull();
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
      for (const { id } of locals.filter(isGone))
        chains?.remove(id).catch(error => log.warn('配方内容未能删除', error));
      if ([...recipes, ...locals].some(isGone)) announce();
    },
  };
}

export const recipeStore = createRecipeStore();
