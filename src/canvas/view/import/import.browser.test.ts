import { connect, group, node } from '@tests/builders/canvas';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { ffmpeg } from '@tests/builders/films';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { nodeAbsoluteBox } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas, undoRouter } from '@/canvas/model/openHistory';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import { type CanvasNode, isGroup } from '@/canvas/model/records';
import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { drafts } from '@/kit/drafts';
import { writeClipboard } from '@/kit/writeClipboard';
import { collectMediaReferences } from '@/projects/collection/mediaReferences';
import { useOpenProject } from '@/projects/open/openProject';
import { nodeWork, projectActions, projectManager, saveCurrentProject } from '@/projects/services';
import { toolboxStore } from '@/storage/collections/toolboxStore';
import type { ProjectListEntry } from '@/storage/projects/records';
import { handleCopy, handlePaste, hasCopiedNodes } from '../commands/clipboard/nodeClipboard';
import { pasteAnything } from '../commands/clipboard/paste';
import { editCommands } from '../commands/editCommands';
import { registerCommands } from '../commands/userCommands';
import { canvasPointer } from '../flow/viewport/canvasViewport';
import { pasteToolbox } from '../toolbox/pasteToolbox';
import { createToolbox } from '../toolbox/saveToolbox';
import { emptyToolboxMeta } from '../toolbox/toolboxMeta';
import { importFiles, importIntoNode } from './importFiles';
import { importLinks } from './importLinks';
import { startImports } from './start';

startImports();
let said = '';
onWindowEvent('global-toast', ({ message }) => {
  said = message;
});

const canvas = new OffscreenCanvas(8, 4);
canvas.getContext('2d');
const picture = new File([await canvas.convertToBlob()], '猫.png', { type: 'image/png' });
const saveAssetCache = vi.fn();
const proxyFetch = vi.fn();
const fullDisk = { success: false, error: 'ENOSPC: no space left on device, write' };
const enter = (id: string) => useOpenProject.setState({ project: { id } as ProjectListEntry });

let desktop: { leave(): void };
beforeEach(() => {
  desktop = enterDesktop({ getPathForFile: async () => '', saveAssetCache, proxyFetch });
  saveAssetCache.mockResolvedValue({ success: true });
  enter('first');
  installCanvas();
});
afterEach(() => desktop.leave());

test('a full disk leaves no new node, no undo step, and an old node as it was', async () => {
  const old = node('old', { image: 'asset://old', status: 'success' });
  installCanvas({ nodes: [old] });
  saveAssetCache.mockResolvedValue(fullDisk);
  await importFiles([picture]);
  expect([said, openDocument.nodeIds]).toEqual(['「猫.png」导入失败：磁盘空间不足，请清理后重试', ['old']]);
  await expect(importIntoNode('old', picture)).rejects.toThrow('磁盘空间不足');
  expect(openDocument.node('old')).toEqual(old);
  expect(undoRouter.availability).toEqual({ canUndo: false, canRedo: false });
});

test('a sound in a file for films becomes a sound, and an unknown one is told to be no known format', async () => {
  await importFiles([await ffmpeg('-f lavfi -i sine=d=1', '录音.mp4')]);
  expect(openDocument.nodes[0]?.data).toMatchObject({ audio: expect.stringContaining('asset://') });
  await importFiles([new File(['#!AMR'], '录音.amr')]);
  expect(said).toBe('「录音.amr」格式不受支持，无法导入');
});

test('a large film whose path is unknown crosses in pieces, and its node tells how far it is', async () => {
  const seen: unknown[] = [];
  const saveAssetPiece = vi.fn(async () => {
    seen.push(openDocument.nodes[0]?.data.importProgress);
    return { success: true, path: '/root/assets/film.mp4' };
  });
  desktop.leave();
  desktop = enterDesktop({
    getPathForFile: async () => '',
    getStorageConfig: async () => ({ success: true, rootPath: '/root' }),
    saveAssetFile: vi.fn(),
    saveAssetPiece,
  });
  await importFiles([new File([new Uint8Array(20 * 1024 ** 2)], '长.mp4', { type: 'video/mp4' })]);
  expect(seen).toEqual([0, 20, 40, 59, 79, 99]);
});

test('a file that replaces a medium is one undo step', async () => {
  const old = node('old', { image: 'asset://old', status: 'success' });
  installCanvas({ nodes: [old] });
  await importIntoNode('old', picture);
  expect(openDocument.node('old')?.data.fileName).toBe('猫.png');
  undoRouter.handleUndo();
  expect([openDocument.node('old')?.data, undoRouter.availability.canUndo]).toEqual([old.data, false]);
});

test('undo takes back an import that is under way, and redo brings what has come since', async () => {
  let finish = (_answer: { success: true }) => {};
  saveAssetCache.mockReturnValue(new Promise(resolve => (finish = resolve)));
  const importing = importFiles([picture]);
  await vi.waitFor(() => expect(openDocument.nodes).toHaveLength(1), 10_000);
  undoRouter.handleUndo();
  expect(openDocument.nodes).toEqual([]);
  finish({ success: true });
  await importing;
  undoRouter.handleRedo();
  await expect.poll(() => openDocument.nodes.map(({ data }) => data.status)).toEqual(['success']);
});

test('a picture that is dropped into a group belongs to it, as one undo step', async () => {
  installCanvas({ nodes: [group('frame', { at: [100, 100], style: { width: 800, height: 800 } })] });
  const [id = ''] = await importFiles([picture], { point: { x: 300, y: 300 } });
  expect(openDocument.node(id)).toMatchObject({ parentId: 'frame', position: { x: 200, y: 200 } });
  undoRouter.handleUndo();
  undoRouter.handleRedo();
  expect(openDocument.node(id)?.parentId).toBe('frame');
});

test('copied nodes are pasted also after a look at another window, and shown whole', async () => {
  installCanvas({ nodes: [node('old')] });
  canvasPointer.current = { x: innerWidth, y: innerHeight };
  const reveal = vi.fn();
  onTestFinished(onWindowEvent('orvex_reveal_rect', reveal));
  selectNodes(['old']);
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  handleCopy();
  // An older text would come in their place.
  expect(writeText).toHaveBeenCalledWith('');
  window.dispatchEvent(new Event('blur'));
  const paste = () =>
    document.body.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData: new DataTransfer(), bubbles: true, cancelable: true }),
    );
  paste();
  await vi.waitFor(() => expect(openDocument.nodes).toHaveLength(2), 10_000);
  canvasPointer.current = null;
  expect(reveal).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(openDocument.nodes[1]?.position));
});

test('no copy lies on another one, nor a group on the one that it was copied from', async () => {
  const frame = group('frame', { at: [100, 100], style: { width: 800, height: 800 } });
  installCanvas({ nodes: [frame, node('inside', {}, { at: [10, 10], parentId: 'frame' })] });
  const boxOf = (id = '') => nodeAbsoluteBox(openDocument.node(id) as CanvasNode, openDocument.nodes);
  enter('source');
  onTestFinished(() => {
    canvasPointer.current = null;
  });
  canvasPointer.current = { x: 140, y: 160 };
  selectNodes(['inside']);
  handleCopy();
  await handlePaste();
  const first = openDocument.selectedNodeIds[0];
  await handlePaste();
  expect(boxOf(openDocument.selectedNodeIds[0]).x).toBe(boxOf(first).x + 32);

  canvasPointer.current = { x: 105, y: 95 };
  selectNodes(['frame']);
  handleCopy();
  await handlePaste();
  // The view has followed the copy, which lies under the pointer now.
  canvasPointer.current = { x: 1000, y: 120 };
  await handlePaste();
  const boxes = openDocument.nodes.filter(isGroup).map(({ id }) => boxOf(id));
  expect(boxes).toHaveLength(3);
  expect(boxes.filter(box => boxes.some(other => other !== box && overlaps(box, other)))).toEqual([]);
});

test('a second press, while the files for another project are still being copied, pastes nothing more', async () => {
  installCanvas({ nodes: [node('old')] });
  selectNodes(['old']);
  enter('source');
  handleCopy();
  enter('target');
  installCanvas({ nodes: [] });
  await Promise.all([handlePaste(), handlePaste()]);
  expect(openDocument.nodes).toHaveLength(1);
});

test('media of copied nodes are in use, also when their project has gone, and those of a draft too long to be stored', async () => {
  drafts.write('marks', { picture: 'asset:///root/images/b.png', marks: '-'.repeat(200_000) });
  installCanvas({ nodes: [node('old', { image: 'asset:///root/images/a.png' })] });
  selectNodes(['old']);
  handleCopy();
  installCanvas({ nodes: [] });
  expect(await collectMediaReferences()).toEqual(
    expect.arrayContaining(['asset:///root/images/a.png', 'asset:///root/images/b.png']),
  );
});

test('media that undo or redo brings back are in use', async () => {
  installCanvas({ nodes: [node('old', { image: 'asset:///root/images/undo.png' })] });
  const show = (nodes: CanvasNode[]) => undoRouter.performCanvasAction(() => openDocument.change({ nodes }));
  show([]);
  show([node('new', { image: 'asset:///root/images/redo.png' })]);
  undoRouter.handleUndo();
  expect(await collectMediaReferences()).toEqual(
    expect.arrayContaining(['asset:///root/images/undo.png', 'asset:///root/images/redo.png']),
  );
});

test('five files stand in rows of three and two', async () => {
  await importFiles(Array(5).fill(picture), { point: { x: 0, y: 0 } });
  const places = openDocument.nodes.map(({ position }) => `${position.x} ${position.y}`);
  expect(places).toEqual(['0 0', '680 0', '1360 0', '0 600', '680 600']);
});

test('a reference that is uploaded is one undo step with its connection', async () => {
  installCanvas({ nodes: [node('target')] });
  sendWindowEvent('orvex_add_reference_node', { file: picture, mode: 'connect', targetNodeId: 'target' });
  await vi.waitFor(() => expect(openDocument.nodes[1]?.data.status).toBe('success'), 10_000);
  expect([openDocument.nodes[1]?.data.configNode, openDocument.connections.length]).toEqual([undefined, 1]);
  undoRouter.handleUndo();
  expect([openDocument.nodeIds, openDocument.connections]).toEqual([['target'], []]);
});

test.each([
  ['before it began', 'error'],
  ['meanwhile', 'success'],
])(
  'an import goes on while its project is closed; a copy that was made %s shows: %s',
  async (made, shown) => {
    onTestFinished(nodeWork.start());
    const { handleCloseProject, handleCreateProject, handleOpenProject } = projectActions;
    handleCloseProject();
    const [home, copy] = [await handleCreateProject('片'), await handleCreateProject('副本')] as [
      string,
      string,
    ];
    const saveCopy = () =>
      projectManager.saveProjectLocal(copy, {
        nodes: openDocument.nodes,
        connections: [],
        projectName: '副本',
      });
    const status = () => openDocument.node('failed')?.data.status;
    await handleOpenProject(home);
    installCanvas({
      nodes: [node('failed', { status: 'error', errorMessage: '超时', loadingStartedAt: 1 })],
    });
    if (made !== 'meanwhile') await saveCopy();
    let finish = (_answer: { success: true }) => {};
    saveAssetCache.mockReturnValue(new Promise(resolve => (finish = resolve)));
    const importing = importIntoNode('failed', picture);
    await vi.waitFor(() => expect(status()).toBe('loading'), 10_000);
    await saveCurrentProject();
    if (made === 'meanwhile') await saveCopy();

    handleCloseProject();
    await handleOpenProject(home);
    expect(status()).toBe('loading');
    await handleOpenProject(copy);
    expect(status()).toBe('error');
    await nodeWork.whenDelivered();
    finish({ success: true });
    await importing;
    expect(status()).toBe(shown);
    await handleOpenProject(home);
    await expect.poll(status).toBe('success');
    handleCloseProject();
  },
);

test('a download that ends in another project is dropped', async () => {
  proxyFetch.mockImplementation(async () => {
    enter('second');
    return { success: true, buffer: new Uint8Array(await picture.arrayBuffer()), contentType: 'image/png' };
  });
  await importLinks(['https://example.com/cat.png'], { x: 0, y: 0 }, 'drag');
  expect(openDocument.nodes).toEqual([]);
});

test('a toolbox that is ready in another project is dropped, and the user hears of it', async () => {
  const content = { rootGroupId: 'g', nodes: [group('g')], connections: [] };
  const times = { createdAt: 1, updatedAt: 1 };
  await toolboxStore.put({ ...emptyToolboxMeta, ...times, id: 't', name: '片头', schemaVersion: 1, content });
  const pasting = pasteToolbox({ toolboxId: 't', flowPoint: { x: 0, y: 0 } });
  enter('second');
  await pasting;
  expect([openDocument.nodes, said]).toEqual([[], '已离开原项目，工具箱「片头」没有插入画布']);
});

test.each([
  [{ 'text/plain': ' 雨夜的街 ' }, ['雨夜的街'], ''],
  [{ 'text/plain': '雨夜的街', 'text/uri-list': '# a comment' }, ['雨夜的街'], ''],
  [
    { 'text/plain': 'asset:///etc/a.png', 'text/uri-list': 'asset:///etc/a.png' },
    [],
    '只能导入 http 或 https 链接',
  ],
  [
    { 'application/reactflow': 'x', 'application/json': '{"prompt":"别人的"}', 'text/plain': '图' },
    ['图'],
    '',
  ],
])('a drop of %o makes the texts %o', (content, texts, message) => {
  said = '';
  const dataTransfer = new DataTransfer();
  for (const [type, data] of Object.entries(content)) dataTransfer.setData(type, data);
  document.body.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  expect([openDocument.nodes.map(({ data }) => data.prompt), said]).toEqual([texts, message]);
});

test.each([
  ['carries nothing', ''],
  ['lands on a chip', '雨夜的街'],
])('what is dragged within a prompt, and %s, is left to it', (_, text) => {
  const field = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => field.remove());
  field.innerHTML = '<p contenteditable="true"><span contenteditable="false">@图1</span></p>';
  const dataTransfer = new DataTransfer();
  if (text) dataTransfer.setData('text/plain', text);
  const drop = new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true });
  expect(field.querySelector('span')?.dispatchEvent(drop)).toBe(true);
});

const prompt = document.createElement('textarea');
const card = document.body.appendChild(document.createElement('div'));
card.dataset.workbenchHistoryRoot = 'true';
card.append(prompt);

test.each([
  [
    'cells of a table, which come with a picture of themselves,',
    { 'text/plain': '镜头 1', 'text/html': '<td>' },
    true,
    ['镜头 1'],
  ],
  ['lines from Windows', { 'text/plain': '推近\r\n\r\n---\r\n拉远' }, false, ['推近\n\n---\n拉远']],
  ['a screenshot', {}, true, ['猫.png']],
])('a paste of %s', async (_, texts, hasPicture, made) => {
  const clipboardData = new DataTransfer();
  for (const [type, text] of Object.entries(texts)) clipboardData.setData(type, text);
  if (hasPicture) clipboardData.items.add(picture);
  // The user has been in another window since he copied nodes.
  window.dispatchEvent(new Event('blur'));
  const shown = () => openDocument.nodes.map(({ data }) => data.fileName ?? data.prompt);
  for (const target of [document.body, prompt]) {
    installCanvas();
    target.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    // A prompt keeps what it has a use for.
    await expect
      .poll(shown, { timeout: 10_000 })
      .toEqual(target === prompt && 'text/plain' in texts ? [] : made);
    // The next Delete means what was pasted.
    expect(openDocument.selectedNodeIds).toEqual(openDocument.nodeIds);
  }
});

test('undo and redo in a prompt mean the nodes that were pasted past it, until the user writes on', () => {
  onTestFinished(registerCommands([editCommands.undo, editCommands.redo]));
  installCanvas({ nodes: [node('old')] });
  selectNodes(['old']);
  handleCopy();
  const words = new DataTransfer();
  words.setData('text/plain', '雨夜');
  const paste = (clipboardData: DataTransfer) => () =>
    prompt.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  const pasteNode = paste(new DataTransfer());
  const press = (key: string) => () =>
    prompt.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: 'zy'.includes(key), bubbles: true }));
  const steps = [pasteNode, ...['z', 'Shift', 'y', 'a', 'z'].map(press), pasteNode, paste(words), press('z')];
  const counts = steps.map(act => {
    act();
    return openDocument.nodes.length;
  });
  expect(counts).toEqual([2, 1, 1, 2, 2, 2, 3, 3, 3]);
});

test('the menu pastes what was copied last, also by a button', async () => {
  installCanvas({ nodes: [node('old')] });
  selectNodes(['old']);
  vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const text = new ClipboardItem({ 'text/plain': new Blob(['雨夜的街'], { type: 'text/plain' }) });
  vi.spyOn(navigator.clipboard, 'read').mockResolvedValue([text]);
  handleCopy();
  await pasteAnything();
  expect(openDocument.nodes).toHaveLength(2);
  await writeClipboard('雨夜的街');
  await pasteAnything({ x: 10, y: 10 });
  const added = openDocument.nodes.at(-1) as CanvasNode;
  expect(added).toMatchObject({ id: openDocument.selectedNodeIds[0], data: { prompt: '雨夜的街' } });
  // Not under the picture at which the user pointed.
  const [pasted, old] = [added, node('old')].map(one => nodeAbsoluteBox(one, []));
  expect(pasted && old && overlaps(pasted, old)).toBe(false);

  // Other programs and prompts get the words of a text node, which on the canvas still means the node.
  const named = { name: '开场', mode: 'TEXT', prompt: '雨夜的街' } as const;
  installCanvas({ nodes: [node('text', named)] });
  selectNodes(['text']);
  handleCopy();
  expect(navigator.clipboard.writeText).toHaveBeenLastCalledWith('雨夜的街');
  window.dispatchEvent(new Event('blur'));
  await pasteAnything();
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', '雨夜的街');
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
  expect(prompt.dispatchEvent(paste)).toBe(true);
  document.body.dispatchEvent(paste);
  await expect
    .poll(() => openDocument.nodes.map(({ data }) => data.name))
    .toEqual(['开场', '开场-2', '开场-3']);

  // The film editor's page copies a clip, which the canvas can't take.
  handleCopy();
  new BroadcastChannel('tavrel-copies').postMessage(null);
  await expect.poll(hasCopiedNodes).toBe(false);
});

test('a paste and a toolbox say how many cards have lost their references, also those of a group, which runs as a whole', async () => {
  const shots = [
    node('made', { image: 'a.png' }, { parentId: 'shots' }),
    node('unmade', {}, { parentId: 'shots' }),
    node('result', { image: 'b.png' }),
  ];
  const connections = shots.map(({ id }) => connect('hero', id));
  installCanvas({ nodes: [node('hero', { image: 'c.png' }), group('shots'), ...shots], connections });
  for (const [ids, words] of [
    [['result'], ''],
    [['hero', 'shots'], ''],
    [['shots', 'result'], '2 个节点引用的素材没有一起复制，「创建副本」会保留引用'],
  ] as const) {
    said = '';
    selectNodes(ids);
    handleCopy();
    await pasteAnything();
    expect(said).toBe(words);
  }
  await createToolbox('shots', { ...emptyToolboxMeta, name: '镜头' }, { kind: 'none' });
  expect(said).toBe('已添加到工具箱。2 个节点引用的素材没有一起保存，移入组内再更新即可');
});
