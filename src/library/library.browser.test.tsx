import { node } from '@tests/builders/canvas';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { openDocument } from '@/canvas/model/openDocument';
import { codedError } from '@/common/errors';
import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { answerQuestions } from '@/kit/dialogs/confirmDialog';
import { useOpenProject } from '@/projects/open/openProject';
import { assetFolderStore } from '@/storage/library/folders/folderRegistry';
import type { LibraryItem } from '@/storage/library/records';
import type { ProjectListEntry } from '@/storage/projects/records';
import { cacheManager, libraryManager } from '@/storage/services';
import { describeImport } from './assets/backup';
import { exportFileName, exportSeveralAssets } from './assets/exportAssets';
import { refreshAssets, useLibraryAssets } from './items/libraryAssets';
import { LibraryLayer } from './LibraryLayer';
import { connectLibrary } from './neighbours';
import { applyRecipe } from './recipes/applyRecipe';
import type { RecipeRecord, RecipeServices } from './recipes/records';
import { handleOpenSaveModal } from './saving/saveNode';
import { startLibrary } from './start';
import { showPane } from './window/windowState';

const item = (name: string, fields: Partial<LibraryItem>): LibraryItem => ({
  id: name,
  name,
  type: 'image',
  url: '',
  category: '人物',
  pinyinPrefix: '',
  prompt: '',
  timestamp: 1,
  ...fields,
});
const picture = item('海边', { url: 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=' });
const text = item('台词', { type: 'text', prompt: '旧的' });

const button = (name: string) => page.getByRole('button', { name, exact: true });
let toasts: string[];

function fileInNewFolder({ id }: LibraryItem): string {
  const folderId = assetFolderStore.createFolder('草稿', '人物')?.id ?? '';
  assetFolderStore.assignAssetToFolder(id, folderId);
  onTestFinished(() => assetFolderStore.removeFolder(folderId));
  return folderId;
}

beforeEach(async () => {
  await page.viewport(1000, 760);
  toasts = [];
  vi.spyOn(libraryManager, 'getNonSoraLibraryAssets').mockResolvedValue([picture, text]);
  openDocument.setNodes([]);
  showPane('assets');
  onTestFinished(onWindowEvent('global-toast', ({ message }) => toasts.push(message)));
  onTestFinished(startLibrary());
  await render(<LibraryLayer />);
});
afterEach(() => vi.restoreAllMocks());

test('a failed update keeps the typed text, and a failed move is not reported as done', async () => {
  vi.spyOn(libraryManager, 'updateAsset').mockRejectedValue(new Error('full'));
  vi.spyOn(libraryManager, 'batchUpdateAssets').mockRejectedValue(new Error('full'));
  sendWindowEvent('orvex_open_asset_library');
  await button('台词').click();
  await page.getByLabelText('文本内容').fill('新的');
  await button('保存').click();
  await expect.poll(() => toasts).toEqual(['更新资产失败', '更新失败，请重试']);
  await expect.element(page.getByLabelText('文本内容')).toHaveValue('新的');
  await button('取消').click();

  await button('批量').click();
  await button('台词').click();
  await button('移动分类').click();
  await page.getByRole('menuitem', { name: '场景' }).click();
  await expect.poll(() => toasts.slice(2)).toEqual(['批量更新资产失败', '移动失败，请重试']);
  await expect.element(button('已选 1 项')).toBeVisible();
});

test('an item that moves to a built-in category leaves the user’s own one', async () => {
  vi.spyOn(libraryManager, 'batchUpdateAssets').mockResolvedValue();
  const { id } = assetFolderStore.createCustomCategory('短片');
  onTestFinished(() => assetFolderStore.removeCustomCategory(id));
  assetFolderStore.moveAssetsToCustomCategory([text.id], id);
  sendWindowEvent('orvex_open_asset_library');
  await button('批量').click();
  await button('台词').click();
  await button('移动分类').click();
  await page.getByRole('menuitem', { name: '场景' }).click();
  await expect.poll(() => toasts).toEqual(['已将 1 项移动到分类「场景」']);
  expect(assetFolderStore.customCatAssignment[text.id]).toBeUndefined();
});

test('what was ticked in one category is neither counted nor deleted in another', async () => {
  const street = item('街道', { category: '场景', url: picture.url });
  vi.mocked(libraryManager.getNonSoraLibraryAssets).mockResolvedValue([picture, street]);
  const remove = vi.spyOn(libraryManager, 'batchDeleteFromLibrary').mockResolvedValue();
  await refreshAssets();
  onTestFinished(answerQuestions(({ settle }) => settle('confirm')));
  const openCategory = (name: string) =>
    page.getByRole('navigation', { name: '分类' }).getByRole('button', { name }).click();
  sendWindowEvent('orvex_open_asset_library');
  await openCategory('人物');
  await button('批量').click();
  await button('全选').click();
  await openCategory('场景');
  await button('全选').click();
  await expect.element(button('取消全选')).toBeVisible();
  await button('删除').click();
  await expect.poll(() => remove.mock.calls).toEqual([[[street.id]]]);
});

test('the edit dialog leaves alone what was changed elsewhere while it was open', async () => {
  const update = vi.spyOn(libraryManager, 'updateAsset').mockResolvedValue();
  sendWindowEvent('orvex_open_asset_library');
  await page.getByRole('listitem', { name: '海边' }).getByRole('button', { name: /^编辑/ }).click();
  await page.getByLabelText('名称', { exact: true }).fill('海滩');
  const folderId = fileInNewFolder(picture);
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('dialog', { name: '编辑资产' })).not.toBeInTheDocument();
  expect(update.mock.calls).toEqual([[picture.id, { name: '海滩' }]]);
  expect(assetFolderStore.folderAssignment[picture.id]).toBe(folderId);
});

test('an item whose category is changed leaves its folder, and the dialog says so before', async () => {
  vi.spyOn(libraryManager, 'updateAsset').mockResolvedValue();
  fileInNewFolder(picture);
  sendWindowEvent('orvex_open_asset_library');
  await page.getByRole('listitem', { name: '草稿' }).dblClick({ position: { x: 20, y: 50 } });
  await page.getByRole('listitem', { name: '海边' }).getByRole('button', { name: /^编辑/ }).click();
  await expect.element(page.getByLabelText('所属文件夹')).toHaveTextContent('草稿');
  await button('分类').click();
  await page.getByRole('menuitemradio', { name: '场景' }).click();
  await expect.element(page.getByLabelText('所属文件夹')).toHaveTextContent('无');
  await button('保存').click();
  await expect.poll(() => assetFolderStore.folderAssignment[picture.id]).toBeUndefined();
});

test('a double click opens a folder and nothing in it, and the keyboard goes on inside', async () => {
  fileInNewFolder(picture);
  sendWindowEvent('orvex_open_asset_library');
  await page.getByRole('listitem', { name: '草稿' }).dblClick({ position: { x: 20, y: 50 } });
  await expect.element(button('海边')).toBeVisible();
  expect(page.getByRole('dialog').elements()).toHaveLength(1);

  await page.getByRole('navigation', { name: '分类' }).getByRole('button', { name: '全部' }).click();
  page.getByRole('listitem').getByRole('button', { name: '草稿' }).element().focus();
  await userEvent.keyboard('{Enter}');
  await userEvent.tab();
  await expect.element(button('海边')).toHaveFocus();
});

test.each(['海边', 'hb', 'haibian'])('%s finds the picture 海边 alone', async query => {
  sendWindowEvent('orvex_open_asset_library');
  await page.getByPlaceholder('搜索资产：名称 / 拼音 / 提示词').fill(query);
  await expect.element(button('台词')).not.toBeInTheDocument();
  await expect.element(button('海边')).toBeVisible();
});

test('a picked picture goes to the tool that asked, and no node is made', async () => {
  const answered = vi.fn();
  onTestFinished(onWindowEvent('orvex_element_edit_reference', answered));
  sendWindowEvent('orvex_open_asset_library', { pickFor: 'elementEdit', nodeId: 'a', itemId: 'b' });
  await button('海边').click();
  expect(answered.mock.calls).toEqual([[{ nodeId: 'a', itemId: 'b', image: picture.url }]]);
  expect(openDocument.nodes).toEqual([]);
});

test('a node that was deleted behind its dialog is not saved', async () => {
  const save = vi.spyOn(libraryManager, 'saveToLibrary');
  openDocument.setNodes([node('a', { image: picture.url })]);
  sendWindowEvent('orvex_save_node_to_library', { nodeId: 'a' });
  await expect.element(page.getByLabelText('资产名称')).toHaveValue('未命名资产');
  openDocument.setNodes([]);
  await button('确认保存').click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect([toasts, save.mock.calls]).toEqual([['原节点已不存在，无法保存到资产库'], []]);
});

test('several nodes are saved one after the other, pictures where the picture before went', async () => {
  const save = vi.spyOn(libraryManager, 'saveToLibrary').mockResolvedValue('new');
  const url = picture.url;
  openDocument.setNodes([
    node('a', { image: url }),
    node('gone', { image: url }),
    node('b', { mode: 'AUDIO', audio: 'data:audio/mpeg;base64,' }),
    node('c', { image: url, name: '灯塔' }),
  ]);
  handleOpenSaveModal('a', 'gone', 'b', 'c');
  openDocument.setNodes(nodes => nodes.filter(({ id }) => id !== 'gone'));
  await button('物品').click();
  for (const count of [1, 2, 3]) {
    await button('确认保存').click();
    await expect.poll(() => save.mock.calls).toHaveLength(count);
  }
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(save.mock.calls.map(([, category, , name]) => [category, name])).toEqual([
    ['物品', '未命名资产'],
    ['音频', '未命名资产'],
    ['物品', '灯塔'],
  ]);
});

test('a damaged database is handed to the fallback, and the items stay', async () => {
  const fallBack = vi.spyOn(cacheManager, 'switchToLocalStorage').mockResolvedValue(true);
  vi.mocked(libraryManager.getNonSoraLibraryAssets).mockRejectedValue(new DOMException('', 'UnknownError'));
  await refreshAssets();
  expect(fallBack).toHaveBeenCalledOnce();
  expect(useLibraryAssets.getState().libraryAssets).toEqual([picture, text]);
});

test.each(['雨夜', 'yy', 'yuye', '16:9'])('%s finds the recipe 雨夜 alone', async query => {
  const recipes = [
    { ...item('雨夜', {}), mode: 'image', paramsSummary: '16:9' },
    { ...item('晴天', {}), mode: 'image', paramsSummary: null },
  ];
  const services = { recipeStore: { list: () => recipes } } as unknown as RecipeServices;
  onTestFinished(connectLibrary({ recipes: services }));
  sendWindowEvent('orvex_open_asset_library');
  await page.getByRole('button', { name: /^资产配方/ }).click();
  await page.getByPlaceholder('搜索配方：名称 / 拼音 / 参数').fill(query);
  await expect.element(button('晴天')).not.toBeInTheDocument();
  await expect.element(button('雨夜')).toBeVisible();
});

test('a plaza recipe is marked while its work is gone, and used once it is back', async () => {
  let recipe: RecipeRecord = {
    ...item('雨夜', {}),
    templateId: 'work',
    mode: 'image',
    coverUrl: null,
    paramsSummary: null,
  };
  function mark(invalid: RecipeRecord['invalid']) {
    recipe = { ...recipe, invalid };
    sendWindowEvent('orvex_asset_recipes_changed');
  }
  const references = ['a', 'a', 'b'].map(cosUrl => ({ cosUrl, role: 'ref', nodeId: 'root' }));
  const chain = {
    rootNodeId: 'root',
    nodes: [{ id: 'root', data: { originalPrompt: '霓虹' } }],
    assets: [...references, { cosUrl: 'result', role: 'output', nodeId: 'root' }],
  };
  const services = {
    recipeStore: {
      list: () => [recipe],
      markInvalid: (_: string, reason: string) => mark({ reason, at: 0 }),
      clearInvalid: () => mark(undefined),
    },
    fetchTemplateChain: vi
      .fn()
      .mockRejectedValueOnce(codedError('NOT_FOUND', '作品已下架'))
      .mockResolvedValue({ chain, author: '小林' }),
    onInstantiateTemplate: vi.fn(),
  };
  onTestFinished(connectLibrary({ recipes: services as unknown as RecipeServices }));
  sendWindowEvent('orvex_open_asset_library');
  await page.getByRole('button', { name: /^资产配方/ }).click();
  await button('雨夜').click();
  await expect.element(button('删除配方')).toBeVisible();
  await expect.element(page.getByText('已失效')).toBeInTheDocument();
  const details = page.getByRole('dialog', { name: '配方详情' });
  await details.getByRole('button', { name: '关闭' }).first().click();
  await button('雨夜').click();
  await expect.element(details.getByText('2 张参考图').first()).toBeVisible();
  await expect.element(page.getByText('已失效')).not.toBeInTheDocument();
  await details.getByRole('button', { name: '使用该配方' }).click();
  await expect.poll(() => services.onInstantiateTemplate.mock.calls).toEqual([[chain, '小林', 'work']]);
});

test('a plaza recipe that arrives in another project is dropped, and the user hears of it', async () => {
  const recipe = { ...item('雨夜', {}), templateId: 'work', mode: 'image' } as unknown as RecipeRecord;
  const enter = (id: string) => useOpenProject.setState({ project: { id } as ProjectListEntry });
  onTestFinished(() => useOpenProject.setState({ project: null }));
  enter('first');
  const onInstantiateTemplate = vi.fn();
  const fetchTemplateChain = async () => enter('second');
  await applyRecipe(
    recipe,
    { fetchTemplateChain, onInstantiateTemplate } as unknown as RecipeServices,
    () => {},
  );
  expect(onInstantiateTemplate).not.toHaveBeenCalled();
  expect(toasts).toEqual(['已离开原项目，配方「雨夜」没有插入画布']);
});

test.each([
  ['a/b:c', 'asset://abc', undefined, 'a_b_c.mp4'],
  ['clip.mov', 'asset://abc.mp4', 'video/mp4', 'clip.mov'],
  ['v1.2', 'asset://abc', 'video/quicktime', 'v1.2.mov'],
  ['夜航', 'https://example.com/a.WEBM?x=1.png', 'video/mp4', '夜航.webm'],
])('the film %s at %s is exported under a safe name', (name, url, mimeType, fileName) => {
  expect(exportFileName(item(name, { type: 'video', url }), mimeType)).toBe(fileName);
});

test('a batch is written where the user says, past a failure, until a dialog is cancelled', async () => {
  const places = ['/a.txt', '/full.txt', null, '/never.txt'];
  const written: Record<string, string> = {};
  const desktop = enterDesktop({
    selectSaveFile: async () => places.shift() ?? null,
    async writeBinaryFile({ filePath, buffer }) {
      if (filePath === '/full.txt') return { success: false, error: 'ENOSPC' };
      written[filePath] = (written[filePath] ?? '') + new TextDecoder().decode(buffer);
      return { success: true };
    },
  });
  onTestFinished(desktop.leave);
  await exportSeveralAssets([text, picture, text, text]);
  expect([written, toasts]).toEqual([{ '/a.txt': '旧的' }, ['已导出 1 项，失败 1 项']]);
});

test('an import tells five of its errors', () => {
  expect(describeImport({ success: 3, failed: 7, errors: [...'abcdefg'] })).toBe(
    '成功导入 3 个资产，失败 7 个\na\nb\nc\nd\ne\n…还有 2 个错误',
  );
});
