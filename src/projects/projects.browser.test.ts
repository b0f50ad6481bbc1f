import { connect, node } from '@tests/builders/canvas';
import { enterDesktopWithDisk } from '@tests/builders/desktopDisk';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNode } from '@/canvas/model/records';
import { readSetting, settingsPrefixes, writeSetting } from '@/common/settings';
import { onWindowEvent } from '@/common/windowEvents';
import type { ProjectListEntry } from '@/storage/projects/records';
import { databaseManager } from '@/storage/services';
import { flushProjects } from './flushing';
import { indexMirror } from './lists/indexMirror';
import { readProjectsList, refreshProjectLists, useProjectLists } from './lists/projectLists';
import { healProjectList } from './maintenance/heal';
import { copyProjectsToNewRoot, startMaintenance } from './maintenance/startMaintenance';
import { currentProject, useOpenProject } from './open/openProject';
import { acquireProjectTabLock, borrowProjectLock, projectLockName } from './open/tabLock';
import type { StudioProject } from './records';
import {
  nodeWork,
  projectActions,
  projectManager,
  projectPackages,
  recordMissedWrite,
  saveCurrentProject,
  storedProjects,
} from './services';
import { transferNodesToProject } from './transfer/transferNodes';

const {
  handleCloseProject,
  handleCreateProject,
  handleDeleteProject,
  handleEmptyRecycleBin,
  handleImportProjectFile,
  handleOpenProject,
  handlePurgeProject,
  handleRenameProject,
  handleRestoreProject,
  handleSetProjectCover,
} = projectActions;

let disk: ReturnType<typeof enterDesktopWithDisk>;
const told: string[] = [];
onWindowEvent('global-toast', ({ message }) => void told.push(message));

beforeEach(async () => {
  localStorage.clear();
  refreshProjectLists();
  await (await databaseManager.getDB()).clear('projects');
  disk = enterDesktopWithDisk();
  told.length = 0;
});
afterEach(async () => {
  vi.restoreAllMocks();
  handleCloseProject();
  disk.failure = '';
  await flushProjects();
  disk.leave();
});

async function createProject(name = '短片', nodes: CanvasNode[] = []) {
  const id = (await handleCreateProject(name)) as string;
  if (nodes.length > 0) await projectManager.saveProject(id, { nodes, connections: [], projectName: name });
  return id;
}

const storedBody = async (id: string) => (await databaseManager.getDB()).get('projects', id);
/** Earlier versions wrote no files. */
async function putBody(id: string, body: object) {
  disk.files.delete(`/root/projects/${id}.json`);
  await (await databaseManager.getDB()).put('projects', body as never, id);
}

const old = { projectName: '旧', version: '1.0', timestamp: 1 };

/** Holds a project as another tab of this browser does. Answers how that tab closes. */
function openInOtherTab(id: string): Promise<() => Promise<void>> {
  return new Promise(resolve => {
    const closed = navigator.locks.request(
      projectLockName(id),
      () =>
        new Promise<void>(close => {
          resolve(async () => {
            close();
            await closed;
          });
        }),
    );
  });
}

test('a project is there again with its canvas, its media and its place in the list', async () => {
  const id = await createProject();
  await handleOpenProject(id);
  openDocument.change({
    nodes: [node('a', { image: 'data:image/png;base64,AQID' }), node('b')],
    connections: [connect('a', 'b')],
  });
  expect(await saveCurrentProject()).toBe(true);
  const image = openDocument.node('a')?.data.image as string;
  expect(image).toMatch(/^asset:\/\/\/root\/assets\//);
  // The autosave goes by it, and would save a result once more that has been saved at once.
  openDocument.setNodes(nodes => [...nodes]);
  await saveCurrentProject();
  expect(useOpenProject.getState().baseline?.nodes).toBe(openDocument.nodes);
  handleCloseProject();
  expect(openDocument.nodes).toEqual([]);

  await handleOpenProject(id);
  expect(openDocument.nodes.map(({ data }) => data.image)).toEqual([image, undefined]);
  expect(openDocument.connections).toHaveLength(1);
  expect(readProjectsList()).toMatchObject([{ id, name: '短片', nodeCount: 2, thumbnail: image }]);
  await flushProjects();
  expect(disk.json(`/root/projects/${id}.json`).nodes).toHaveLength(2);
});

test('a save that is under way when another project opens stays with its own project', async () => {
  const [a, b] = [await createProject('甲'), await createProject('乙', [node('b')])];
  await handleOpenProject(a);
  openDocument.setNodes([node('a', { image: 'data:image/png;base64,AQID' })]);
  const saves = [saveCurrentProject()];
  openDocument.setNodes(nodes => [...nodes, node('last')]);
  saves.push(saveCurrentProject());
  await Promise.all([...saves, handleOpenProject(b)]);
  expect(await storedBody(a)).toMatchObject({ projectName: '甲', nodes: [{ id: 'a' }, { id: 'last' }] });
  expect(await storedBody(b)).toMatchObject({ projectName: '乙', nodes: [{ id: 'b' }] });
  expect(openDocument.nodeIds).toEqual(['b']);
  expect(currentProject()?.name).toBe('乙');
});

test('a burst of saves costs one more save, and the last state is stored', async () => {
  const id = await createProject();
  await handleOpenProject(id);
  const write = vi.spyOn(projectManager, 'saveProjectLocal');
  const saves = ['a', 'b', 'c', 'd'].map(name => {
    openDocument.setNodes([node(name)]);
    return saveCurrentProject();
  });
  expect(await Promise.all(saves)).toEqual([true, true, true, true]);
  expect(write).toHaveBeenCalledTimes(2);
  expect(await storedBody(id)).toMatchObject({ nodes: [{ id: 'd' }] });
});

test('an unplugged disk costs no change, and the user hears of it once', async () => {
  const id = await createProject();
  await handleOpenProject(id);
  await flushProjects();
  disk.failure = 'EIO';
  for (const name of ['a', 'b']) {
    openDocument.setNodes([node(name, { image: 'data:image/png;base64,AQID' })]);
    expect(await saveCurrentProject()).toBe(true);
    await flushProjects();
  }
  expect(told.filter(text => text.includes('无法写入存储路径'))).toHaveLength(1);
  expect(await storedBody(id)).toMatchObject({ nodes: [{ data: { image: 'data:image/png;base64,AQID' } }] });

  disk.failure = '';
  await saveCurrentProject();
  await flushProjects();
  expect(disk.json(`/root/projects/${id}.json`).nodes[0].data.image).toMatch(/^asset:/);
});

test('a project that another tab has open can be read, and written once that tab has closed it', async () => {
  const id = await createProject();
  // As an earlier version left it: whoever may write it stores it anew.
  const body = { ...old, nodes: [{ ...node('a'), selected: true }], connections: [] };
  await putBody(id, body);
  const closeOther = await openInOtherTab(id);
  await handleOpenProject(id);
  expect(peekCanvasReadonly()).toBe(true);
  expect(told).toContain('该项目已在另一个标签页打开，此处为只读');
  openDocument.setNodes([]);
  await saveCurrentProject();
  expect(await storedBody(id)).toEqual(body);

  await closeOther();
  expect(projectActions.adoptProjectLock(id, await acquireProjectTabLock(id, null))).toBe(true);
  await expect.poll(peekCanvasReadonly).toBe(false);
  expect(openDocument.nodeIds).toEqual(['a']);
  await expect.poll(async () => (await storedBody(id))?.version).toBe('2.0');
});

test('projects opened at the same time leave one lock behind, that of the last', async () => {
  const [a, b] = [await createProject('甲'), await createProject('乙')];
  expect(await Promise.all([a, a, b, 'nowhere'].map(handleOpenProject))).toEqual([true, true, true, false]);
  async function names() {
    const { held = [] } = await navigator.locks.query();
    return held.flatMap(({ name = '' }) => (name.startsWith('tavrel-project:') ? [name] : []));
  }
  expect(await names()).toEqual([projectLockName(b)]);
  expect([currentProject()?.id, peekCanvasReadonly()]).toEqual([b, false]);
  handleCloseProject();
  await expect.poll(names).toEqual([]);
});

test.each([
  ['no canvas', { ...old }, null],
  ['something else', { ...old, nodes: 'none' }, null],
  [
    'edges to nodes that are gone',
    { ...old, nodes: [node('a')], connections: [connect('a', 'x'), null] },
    ['a'],
  ],
  [
    'nodes without a place',
    { ...old, nodes: [node('a'), { id: 'b', data: { prompt: '猫' } }, null] },
    ['a', 'b'],
  ],
])('a stored body with %s opens as far as it can, or stays as it is', async (_, body, nodeIds) => {
  await putBody('old', body);
  expect(await handleOpenProject('old')).toBe(nodeIds !== null);
  expect(openDocument.nodeIds).toEqual(nodeIds ?? []);
  expect(openDocument.connections).toEqual([]);
  if (!nodeIds) {
    expect(told[0]).toContain('项目数据未找到');
    expect(await storedBody('old')).toEqual(body);
  }
});

test('a body that the database has lost comes from its file; a file that was cut off is refused', async () => {
  const id = await createProject('短片', [node('a')]);
  await flushProjects();
  await (await databaseManager.getDB()).clear('projects');
  expect(await handleOpenProject(id)).toBe(true);
  expect(openDocument.nodeIds).toEqual(['a']);

  const path = `/root/projects/${id}.json`;
  const whole = disk.text(path);
  disk.put(path, whole.slice(0, 100));
  expect(await handleOpenProject(id)).toBe(false);
  expect(disk.text(path)).toBe(whole.slice(0, 100));
});

test('results that came while the project was closed are on the canvas and saved when it opens', async () => {
  onTestFinished(nodeWork.start());
  const id = await createProject('短片', [node('a', { status: 'loading' })]);
  recordMissedWrite('a', { status: 'success', video: 'https://x/v.mp4' });
  const closeOther = await openInOtherTab(id);
  await handleOpenProject(id);
  expect(openDocument.node('a')?.data.status).toBe('loading');
  await closeOther();
  await handleOpenProject(id);
  const arrived = { status: 'success', video: 'https://x/v.mp4' };
  await expect.poll(() => openDocument.node('a')?.data).toMatchObject(arrived);
  await expect.poll(() => storedBody(id)).toMatchObject({ nodes: [{ data: arrived }] });
});

test('what a newer studio has made is shown, and stays as it lies there through all that would write it', async () => {
  const [id, elsewhere] = [await createProject('新版'), await createProject('旧版', [node('c')])];
  const made = {
    ...old,
    version: '3.0',
    nodes: [node('a', { mode: 'MODEL3D' as never, status: 'queued' as never }), node('b')],
    connections: [],
    scenes: [{ id: 's1' }],
    cut: { tracks: ['new'] },
  };
  await putBody(id, made);
  told.length = 0;
  expect(await handleOpenProject(id)).toBe(true);
  expect(openDocument.nodes).toHaveLength(2);
  expect(told).toEqual([expect.stringContaining('请先更新 Tavrel')]);
  await saveCurrentProject();
  handleCloseProject();
  await handleOpenProject(elsewhere);
  const transfer = { sourceNodes: openDocument.nodes, selectedNodeIds: ['c'], sourceConnections: [] };
  const answer = await transferNodesToProject({ ...transfer, targetProjectId: id });
  expect(answer).toMatchObject({ ok: false, error: expect.stringContaining('请先更新 Tavrel') });
  expect(await storedBody(id)).toEqual(made);
  // As the cloud's version is written here.
  const whole = (await projectManager.readLocalCopy(id)) as StudioProject;
  await projectManager.saveProject(elsewhere, whole);
  const saved = { timestamp: expect.any(Number), savedBy: expect.any(Object) };
  expect(await storedBody(elsewhere)).toEqual({ ...made, ...saved });
  expect(await handleImportProjectFile(new File([JSON.stringify(made)], 'a.json'))).toBeNull();
});

test('the recycle bin gives a project back whole, and nothing brings back what was deleted for good', async () => {
  const [kept, gone] = [await createProject('留', [node('a')]), await createProject('删', [node('b')])];
  handleRenameProject(kept, ' 留下 ');
  for (const id of [kept, gone]) await handleDeleteProject(id);
  expect(useProjectLists.getState()).toMatchObject({ projects: [], trashed: [{ id: gone }, { id: kept }] });
  handleRestoreProject(kept);
  const draft = `${settingsPrefixes.consoleDraft}${gone}` as const;
  writeSetting(draft, '{}');
  await handlePurgeProject(gone);
  expect(readSetting(draft)).toBeNull();
  await flushProjects();
  expect(disk.json('/root/index.json')).toMatchObject({
    projects: [{ id: kept, name: '留下' }],
    trashed: [],
    deleted: [{ id: gone }],
  });
  expect([await storedBody(gone), disk.files.has(`/root/projects/${gone}.json`)]).toEqual([undefined, false]);
  // Other tests may have left projects in the browser's storage.
  const stored = await storedProjects.listAllProjectIds();
  expect([stored.includes(kept), stored.includes(gone)]).toEqual([true, false]);
});

test('who deletes a project for good is told of the media that stay in a storage folder of before', async () => {
  disk.leave();
  disk = enterDesktopWithDisk({
    mediaGcPlan: async () => ({ token: '', files: 0, bytes: 0, skippedDirs: [], scoped: true }),
    getStorageConfig: async () => ({ success: true, rootPath: '/root', formerRoots: ['/older'] }),
  });
  for (const folder of ['/root', '/older']) {
    const id = await createProject('短片', [node('a', { imageUrl: `asset://${folder}/images/a.png` })]);
    await handleDeleteProject(id);
    await handlePurgeProject(id);
  }
  await expect.poll(() => told).toEqual(['已删除 1 个项目，旧存储文件夹里的素材留在原处']);
});

test('who is taken out of the bin while it is being emptied stays', async () => {
  const ids = [await createProject(), await createProject()];
  for (const id of ids) await handleDeleteProject(id);
  const emptying = handleEmptyRecycleBin();
  const [rescued = ''] = ids;
  handleRestoreProject(rescued);
  await emptying;
  expect(readProjectsList().map(({ id }) => id)).toEqual([rescued]);
  expect(await projectManager.loadProject(rescued)).not.toBeNull();
});

test('a name that was given while the clock was ahead gives way to the next one, and to a deletion', async () => {
  const id = await createProject();
  const ahead = Date.now() + 8 * 3_600_000;
  indexMirror.persistProjectsIndex(
    readProjectsList().map(entry => ({ ...entry, name: '旧', metaAt: ahead })),
  );
  await flushProjects();
  handleRenameProject(id, '新');
  await flushProjects();
  expect(disk.json('/root/index.json')).toMatchObject({ projects: [{ id, name: '新' }] });
  await handleDeleteProject(id);
  await flushProjects();
  expect(disk.json('/root/index.json')).toMatchObject({ projects: [], trashed: [{ id, name: '新' }] });
});

test('what another tab has open is not deleted, and who is opened leaves the bin', async () => {
  const id = await createProject('短片', [node('a')]);
  const closeOther = await openInOtherTab(id);
  await handleDeleteProject(id);
  expect(useProjectLists.getState()).toMatchObject({ projects: [{ id }], trashed: [] });
  expect(told).toEqual([expect.stringContaining('「短片」正在另一个标签页中打开')]);
  await closeOther();
  await handleDeleteProject(id);
  const closeReader = await openInOtherTab(id);
  await handlePurgeProject(id);
  expect(await storedBody(id)).toBeDefined();
  await closeReader();
  await handleOpenProject(id);
  expect(useProjectLists.getState()).toMatchObject({ projects: [{ id }], trashed: [] });
});

test('a project that is only worked on opens once that has ended, and can be written', async () => {
  const id = await createProject();
  const told: string[] = [];
  let end = () => {};
  const work = borrowProjectLock(id, async () => {
    await new Promise<void>(resolve => {
      end = resolve;
    });
    told.push('work');
  });
  const next = borrowProjectLock(id, async () => told.push('next'), { waits: true });
  const opened = handleOpenProject(id).then(() => told.push('open'));
  expect(await borrowProjectLock(id, async () => 'twice')).toBeUndefined();
  end();
  await Promise.all([work, opened, next]);
  expect([told, peekCanvasReadonly()]).toEqual([['work', 'next', 'open'], false]);
});

test('an import shows a picture of its project, or tells whether the file or the disk is at fault', async () => {
  const picture = node('a', { image: 'data:image/png;base64,AQID' });
  const file = new File([JSON.stringify({ nodes: [picture], projectName: 7 })], '分镜.json');
  const id = (await handleImportProjectFile(file)) as string;
  expect(readProjectsList()).toMatchObject([
    { id, name: '分镜', thumbnail: expect.stringMatching(/^asset:/) },
  ]);

  const { blob } = await projectPackages.exportProjectPackage(id);
  await flushProjects();
  disk.failure = 'ENOSPC: no space left on device';
  told.length = 0;
  await handleImportProjectFile(new File([blob], '分镜.cvpkg'));
  await handleImportProjectFile(new File([blob.slice(0, 300)], '分镜.cvpkg'));
  await handleImportProjectFile(new File(['海边有风。'], '诗.txt'));
  expect(told).toEqual([
    expect.stringContaining('磁盘空间'),
    ...Array(2).fill('导入失败：文件不是 Tavrel 项目，或者已经损坏'),
  ]);
  expect(readProjectsList()).toHaveLength(1);
});

test('a file whose nodes hold anything is imported with what can be read, and says so', async () => {
  const fields = [
    'image',
    'images',
    'video',
    'prompt',
    'references',
    'apiRefImages',
    'mentionedAssets',
    'audio',
  ];
  const nodes = fields.map(field => node(field, { [field]: 5 } as Record<string, unknown>));
  const project = { nodes, connections: [], projectName: '坏' } as unknown as StudioProject;
  const { blob } = await projectPackages.exportProjectPackage('bad', project);
  // Whoever receives a package may give it another name.
  for (const file of [new File([JSON.stringify({ nodes })], '坏.json'), new File([blob], '坏.zip')])
    expect(await handleImportProjectFile(file)).not.toBeNull();
  expect(told).toEqual(Array(2).fill(expect.stringContaining('文件有损坏')));
  expect(readProjectsList().map(({ name }) => name)).toEqual(['坏 2', '坏']);
});

test('a page that has lost its settings finds the names, covers and deletions again', async () => {
  const [kept, gone] = [await createProject('旧名'), await createProject('删')];
  handleRenameProject(kept, '新名');
  await handleSetProjectCover(kept, 'asset:///cover.png');
  await handleDeleteProject(gone);
  await flushProjects();
  const { projects, trashed } = useProjectLists.getState();
  localStorage.clear();
  refreshProjectLists();
  await healProjectList(storedProjects);
  const { lastModified: _saved, ...listed } = projects[0] as ProjectListEntry;
  expect(listed).toMatchObject({ name: '新名', thumbnail: 'asset:///cover.png' });
  expect(useProjectLists.getState()).toMatchObject({ projects: [listed], trashed });
});

test('a page that has forgotten everything finds the projects on the disk and forgets none of them', async () => {
  const [kept, trashed] = [await createProject('留'), await createProject('扔')];
  await handleDeleteProject(trashed);
  await flushProjects();
  disk.put('/root/projects/stray.json', JSON.stringify({ ...old, nodes: [node('a')] }));
  localStorage.clear();
  await (await databaseManager.getDB()).clear('projects');

  const created = await createProject('新');
  await flushProjects();
  expect(disk.json('/root/index.json').projects).toMatchObject([{ id: created }, { id: kept }]);
  await healProjectList(storedProjects);
  expect(readProjectsList().map(({ name }) => name)).toEqual(['新', '留', '旧']);
  expect(useProjectLists.getState().trashed).toMatchObject([{ id: trashed }]);
});

test('a storage folder that was just chosen shows the projects that lie there', async () => {
  disk.put('/root/projects/stray.json', JSON.stringify({ ...old, nodes: [node('a')] }));
  expect(await copyProjectsToNewRoot()).toBe(true);
  expect(useProjectLists.getState().projects).toMatchObject([{ id: 'stray', name: '旧' }]);
});

test('a new project’s file is on the disk before the index names it', async () => {
  const id = await handleCreateProject('新');
  await indexMirror.flushProjectsIndexNow();
  const written = [...disk.files.keys()].filter(path => disk.text(path).includes('"新"'));
  expect(written).toEqual([expect.stringContaining(`${id}`), '/root/index.json']);
});

test('a project that another computer has made in the storage folder shows while the studio runs', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  onTestFinished(() => void vi.useRealTimers());
  onTestFinished(startMaintenance());
  const project = { nodes: [node('a')], connections: [], projectName: '外景', version: '2.0', timestamp: 5 };
  disk.put('/root/projects/elsewhere.json', JSON.stringify(project));
  vi.advanceTimersByTime(60_000);
  await expect
    .poll(() => useProjectLists.getState().projects)
    .toMatchObject([{ name: '外景', lastModified: 5 }]);
});

test('all projects aren’t read each minute for one that can’t be', async () => {
  const listAllProjectMetas = vi.fn(async () => []);
  const stored = { listAllProjectIds: async () => ['damaged'], listAllProjectMetas };
  for (let minute = 0; minute < 9; minute++) await healProjectList(stored, false);
  expect(listAllProjectMetas).toHaveBeenCalledTimes(3);
});
