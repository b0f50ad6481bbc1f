import { connect, node } from '@tests/builders/canvas';
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, test, vi } from 'vitest';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import { settingsKeys } from '@/common/settings';
import { isLocalRecipe, type RecipeChain } from '@/library/recipes/records';
import { useOpenProject } from '@/projects/open/openProject';
import { projectActions, saveCurrentProject } from '@/projects/services';
import type { ProjectListEntry } from '@/storage/projects/records';
import { openTarget, spreadOut } from './placeTemplate';
import { createRecipeStore } from './recipeStore';
import { saveNodeAsLocalRecipe } from './saveNodeAsLocalRecipe';

vi.mock('@/projects/services', () => ({
  saveCurrentProject: vi.fn(),
  projectActions: { handleCreateProject: vi.fn(), handleOpenProject: vi.fn() },
}));

const bookmark = {
  templateId: 't1',
  name: '灯塔',
  pinyinPrefix: 'dt',
  category: '旧分类',
  mode: 'image' as const,
  coverUrl: null,
  paramsSummary: null,
};

test('two windows keep each other’s recipes, and a work is kept once', () => {
  const settings = stubSettingsStore();
  const [one, other] = [createRecipeStore(), createRecipeStore()];
  const { recipe } = one.add(bookmark);
  other.add({ ...bookmark, templateId: 't2' });
  expect(one.add({ ...bookmark, name: '别的' })).toMatchObject({ duplicate: true, recipe: { name: '灯塔' } });
  one.rename(recipe.id, '新名', 'xm');
  expect(other.list()).toMatchObject([{ name: '新名', category: '其他' }, { templateId: 't2' }]);
  other.remove([recipe.id]);
  expect(one.list()).toHaveLength(1);

  // A newer version knows more kinds of recipes, and this category.
  const newer = { id: 'n', kind: 'film' };
  const [kept] = JSON.parse(settings.get(settingsKeys.recipes) ?? '');
  expect(kept.category).toBe('旧分类');
  settings.set(settingsKeys.recipes, JSON.stringify([newer, kept]));
  one.rename(kept.id, '三', 's');
  expect(JSON.parse(settings.get(settingsKeys.recipes) ?? '')).toEqual([
    { ...kept, name: '三', pinyinPrefix: 's' },
    newer,
  ]);
});

test('a recipe of this machine stores each medium once, not by the link that it came by, and nothing when one can’t be read', async () => {
  stubSettingsStore();
  const store = createRecipeStore();
  const folders = { moveAssetsToCustomCategory: vi.fn(), assignAssetToFolder: vi.fn() };
  const materialize = vi.fn(async (url: string) => `asset://${url.at(-1)}`);
  const request = {
    nodeId: 'b',
    nodes: [
      node('a', { image: 'https://x/1', sourceUrl: 'https://expired/0' }),
      node('b', { video: 'https://x/2', refImages: ['https://expired/0', 'https://x/1'] }),
    ],
    connections: [connect('a', 'b')],
    name: '片子',
    pinyinPrefix: 'pz',
    target: { kind: 'folder' as const, id: 'f' },
    rootOnly: false,
  };
  const recipe = await saveNodeAsLocalRecipe(request, { materialize, store, folders });
  expect(materialize.mock.calls).toEqual([
    ['https://x/2', 'video'],
    ['https://x/1', 'image'],
  ]);
  expect(recipe).toMatchObject({ mode: 'video', coverUrl: 'asset://2', category: '其他' });
  expect(JSON.stringify(recipe)).not.toContain('https:');
  expect(folders.assignAssetToFolder).toHaveBeenCalledWith(recipe.id, 'f');

  materialize.mockRejectedValue(new Error('链接已过期'));
  await expect(saveNodeAsLocalRecipe(request, { materialize, store, folders })).rejects.toThrow(
    '配方媒体落盘失败：链接已过期',
  );
  expect(store.list()).toHaveLength(1);
});

test('chains lie in the database, those of earlier versions from the next recipe on', async () => {
  const shelf = new Map<string, { id: string; chain: RecipeChain }>();
  const chains = {
    put: async (row: { id: string; chain: RecipeChain }) => shelf.set(row.id, row),
    load: async (id: string) => shelf.get(id),
    remove: async (id: string) => shelf.delete(id),
  };
  const chain = { rootNodeId: 'a', nodes: [{ id: 'a' }] };
  const earlier = { ...bookmark, id: 'old', timestamp: 1, source: 'local', chain };
  const settings = stubSettingsStore();
  settings.set(settingsKeys.localRecipes, JSON.stringify([earlier]));
  const store = createRecipeStore({ chains });
  const chainsOfAll = () => Promise.all(store.list().map(one => isLocalRecipe(one) && store.loadChain(one)));
  expect(await chainsOfAll()).toEqual([chain]);
  await store.addLocal({ ...bookmark, chain });
  expect(settings.get(settingsKeys.localRecipes)).not.toContain('rootNodeId');
  expect(await chainsOfAll()).toEqual([chain, chain]);
  store.remove(['old']);
  expect([...shelf.keys()]).toEqual(store.list().map(({ id }) => id));

  // What is full, and what helps.
  vi.spyOn(localStorage, 'setItem').mockImplementationOnce(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  await expect(store.addLocal({ ...bookmark, chain })).rejects.toThrow('请删除几个不用的资产配方后重试');
  const cause = new DOMException('', 'QuotaExceededError');
  vi.spyOn(chains, 'put').mockRejectedValue(new Error('put(recipeChains) 失败', { cause }));
  await expect(store.addLocal({ ...bookmark, chain })).rejects.toThrow('磁盘空间不足');
  expect(store.list()).toHaveLength(1);
});

test('a project whose changes could not be saved stays open, whatever is to be used elsewhere', async () => {
  stubSettingsStore();
  vi.mocked(saveCurrentProject).mockResolvedValue(false);
  vi.mocked(projectActions.handleOpenProject).mockResolvedValue(true);
  useOpenProject.setState({ project: { id: 'open' } as ProjectListEntry });
  await expect(openTarget({ kind: 'new', name: '新' })).rejects.toThrow('没有保存成功');
  expect(projectActions.handleCreateProject).not.toHaveBeenCalled();
  expect(projectActions.handleOpenProject).not.toHaveBeenCalled();
});

test('what lies on one another in a recipe gets room, and the rest stays where it was', () => {
  const places = [
    [0, 0],
    [-700, 50],
    [-700, 50],
    [-500, 150],
    [-1100, 0],
  ];
  const nodes = places.map(([x, y], at) => ({ id: `${at}`, position: { x, y }, data: {} }));
  const chain = { version: 1, rootNodeId: '0', mode: 'IMAGE', nodes, connections: [], assets: [] };
  const spread = spreadOut(chain as unknown as Parameters<typeof spreadOut>[0]).nodes;
  const boxes = spread.map(({ position }) => ({ ...position, width: 300, height: 300 }));
  expect(boxes.filter(box => boxes.some(other => other !== box && overlaps(box, other)))).toEqual([]);
  expect([0, 1, 4].map(at => spread[at]?.position)).toEqual([0, 1, 4].map(at => nodes[at]?.position));
});
