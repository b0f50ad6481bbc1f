/*
 * Follows cuts on their way between the editor's stores in the browser and the project's record,
 * on a desktop with a simulated disk. The helper edit plays the editor by writing straight into
 * its stores; keepCut then carries the cut into the project, prepareCut brings the project's cut
 * to the editor, and openCut reads what the editor would find. A version from elsewhere is
 * imitated by saving another project's cut into a closed project's record. Clip names tell the
 * versions apart, while the film is the same four bytes throughout.
 */
import { enterDesktopWithDisk } from '@tests/builders/desktopDisk';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { removeSetting, settingsPrefixes, writeSetting } from '@/common/settings';
import { answerQuestions } from '@/kit/dialogs/confirmDialog';
import { indexMirror } from '../lists/indexMirror';
import { readProjectsList, refreshProjectLists } from '../lists/projectLists';
import { useOpenProject } from '../open/openProject';
import { projectActions, projectManager, projectPackages, saveCurrentProject } from '../services';
import { deleteCutProject } from './cutProjectStore';
import { cutFilesOf, type EditorCut, readEditorCut, writeEditorCut } from './editorCuts';
import { freeIdleCuts } from './freeIdleCuts';
import { keepCut, prepareCut, takeCutForCopy } from './projectCuts';

const { handleCloseProject, handleCreateProject, handleImportProjectFile, handleOpenProject } =
  projectActions;

let disk: ReturnType<typeof enterDesktopWithDisk>;
beforeEach(() => {
  localStorage.clear();
  refreshProjectLists();
  disk = enterDesktopWithDisk();
});
afterEach(() => {
  handleCloseProject();
  disk.leave();
});

/** A cut of one clip, which plays the film and shows one of the user's own stickers. */
const cutOf = (clip: string): EditorCut => ({
  project: {
    metadata: { createdAt: '2026-01-01T00:00:00.000Z' },
    version: 31,
    scenes: [{ tracks: { main: { elements: [{ id: clip, mediaId: 'film', stickerId: 'custom:cat' }] } } }],
  },
  media: [{ id: 'film', name: '浪.mp4', type: 'video', thumbnailUrl: 'data:image/webp;base64,UklGRg==' }],
  stickers: [{ id: 'custom:cat', dataUrl: 'data:,cat' }],
});

/**
 * Changes only the editor's side; the project learns of it when keepCut runs. The write also
 * stamps the cut with the present time, from which its idle time is later reckoned.
 */
async function edit(id: string, clip: string) {
  await writeEditorCut({ id, name: '短片' }, cutOf(clip));
  await cutFilesOf(id).set({ key: 'film', value: new Blob(['film']) });
}

/**
 * Leaves the new project open, so a later read of the open project's state gives the cut of the
 * one created last.
 */
async function openWithCut(clip: string): Promise<string> {
  const id = (await handleCreateProject('短片')) as string;
  await handleOpenProject(id);
  await edit(id, clip);
  await keepCut(id);
  return id;
}

/** What the editor would find on opening. */
async function openCut(id: string) {
  await handleOpenProject(id);
  expect(await prepareCut()).toBe(true);
  const cut = await readEditorCut(id);
  const film = await (await cutFilesOf(id).get('film'))?.text();
  // The first "id" within the scenes is the clip's. "mediaId" doesn't match, because the pattern
  // wants the quote right before id.
  return { clip: JSON.stringify(cut?.project.scenes).match(/"id":"(\w+)"/)?.[1], film, cut };
}

test('a cut comes back from its project when this browser has lost it, and goes along in a package', async () => {
  const id = await openWithCut('wave');
  const { blob } = await projectPackages.exportProjectPackage(id);
  handleCloseProject();
  // With the editor's record and media gone, the project is the only source for both.
  await deleteCutProject(id);
  expect(await openCut(id)).toMatchObject({ clip: 'wave', film: 'film', cut: cutOf('wave') });

  handleCloseProject();
  // Emptying the disk as well leaves the package as the only place from which the film can come.
  disk.files.clear();
  const copy = (await handleImportProjectFile(new File([blob], '短片.cvpkg'))) as string;
  expect(await openCut(copy)).toMatchObject({ clip: 'wave', film: 'film' });
});

test('a newer cut takes the place of one without edits; where both have changed, both stay', async () => {
  const id = await openWithCut('first');
  await openWithCut('second');
  // This is the cut of the second project, which is open now.
  const { cut } = useOpenProject.getState();
  const arrive = async () => {
    handleCloseProject();
    const record = await projectManager.loadProject(id);
    if (record) await projectManager.saveProject(id, { ...record, cut });
  };
  await arrive();
  expect((await openCut(id)).clip).toBe('second');

  // The third cut is known to both sides, the fourth to the editor alone. With the second arriving
  // in the project, both have moved on from the third.
  await edit(id, 'third');
  await keepCut(id);
  await edit(id, 'fourth');
  await arrive();
  // Neither opening the project nor copying it settles that.
  await handleOpenProject(id);
  (await takeCutForCopy(id)).onCopied();
  await keepCut(id);
  // The editor's version keeps the project, and the one that arrived gets a project of its own.
  expect((await openCut(id)).clip).toBe('fourth');
  const copy = readProjectsList().find(({ name }) => name === '短片（另一版剪辑）');
  expect((await openCut(copy?.id ?? '')).clip).toBe('second');
});

test('the mere opening of a project settles nothing either where this device has never known its cut', async () => {
  const id = await openWithCut('new');
  const { cut } = useOpenProject.getState();
  await edit(id, 'old');
  // The setting goes after the edit, so nothing tells which of the two differing cuts came first.
  removeSetting(`${settingsPrefixes.knownCut}${id}`);
  await keepCut(id);
  // Keeping neither overwrites the project's cut nor creates a copy. It is the opening of the
  // editor below that makes the second project.
  expect([useOpenProject.getState().cut, readProjectsList().length]).toEqual([cut, 1]);
  expect((await openCut(id)).clip).toBe('old');
  expect(readProjectsList()).toHaveLength(2);
});

test('a cut that is stored late leaves the version alone that has come meanwhile', async () => {
  const id = await openWithCut('first');
  await openWithCut('second');
  const { cut } = useOpenProject.getState();
  handleCloseProject();
  await edit(id, 'third');
  const before = await projectManager.loadProject(id);
  // Just the first load shows the other project's cut, as if it had come in while this one was
  // being stored. The record itself is unchanged, so the second keepCut meets the expected version
  // and stores the edit.
  vi.spyOn(projectManager, 'loadProject').mockResolvedValueOnce(before && { ...before, cut });
  await keepCut(id);
  expect((await projectManager.loadProject(id))?.cut).toEqual(before?.cut);
  await keepCut(id);
  expect((await projectManager.loadProject(id))?.cut).not.toEqual(before?.cut);
});

test('a cut that a copy has taken over meanwhile leaves its project to the version that comes from elsewhere', async () => {
  const id = await openWithCut('first');
  handleCloseProject();
  await edit(id, 'second');
  const { onCopied } = await takeCutForCopy(id);
  const before = await projectManager.loadProject(id);
  // Calls onCopied in the middle of keepCut, between its request for the record and the answer. By
  // then the edit belongs to the copy and must not be written here too, so the project still opens
  // with its first cut.
  vi.spyOn(projectManager, 'loadProject').mockImplementationOnce(async () => {
    onCopied();
    return before;
  });
  await keepCut(id);
  expect((await openCut(id)).clip).toBe('first');
});

test('an emptied cut is carried on like any other', async () => {
  const id = await openWithCut('wave');
  // Only the sticker is left of cutOf here, since project and media are replaced.
  await writeEditorCut(
    { id, name: '短片' },
    { ...cutOf(''), project: { metadata: {}, scenes: [] }, media: [] },
  );
  await keepCut(id);
  handleCloseProject();
  await deleteCutProject(id);
  // The editor's own data was deleted, so the emptied cut can only have come from the project:
  // being blank didn't keep it from being stored.
  expect((await openCut(id)).cut).toMatchObject({ project: { scenes: [] }, media: [] });
});

/** Lets the editor open while no file can be read. */
async function prepareWithoutFiles(answer: 'confirm' | 'cancel') {
  // The entries are copied before the disk is emptied and put back afterwards, so the files are
  // missing only while prepareCut runs.
  const files = [...disk.files];
  disk.files.clear();
  const stopAnswers = answerQuestions(({ settle }) => settle(answer));
  const opens = await prepareCut();
  stopAnswers();
  for (const [path, file] of files) disk.files.set(path, file);
  return opens;
}

test('a newer cut, whose file comes late, still takes the place of one without edits', async () => {
  const id = await openWithCut('first');
  await openWithCut('second');
  const { cut } = useOpenProject.getState();
  handleCloseProject();
  const record = await projectManager.loadProject(id);
  if (record) await projectManager.saveProject(id, { ...record, cut });
  await handleOpenProject(id);
  // Cancelling must not leave the newer cut noted as taken over. Otherwise the keepCut that
  // follows could treat the editor's old cut as an edit.
  expect(await prepareWithoutFiles('cancel')).toBe(false);
  await keepCut(id);
  expect((await openCut(id)).clip).toBe('second');
  // Just the two projects created above: no copy was made, as the first cut had no edits.
  expect(readProjectsList()).toHaveLength(2);
});

test('a cut that is begun while the file of the old one can’t be read takes its place once it has a clip', async () => {
  const id = await openWithCut('wave');
  const { hash = '' } = useOpenProject.getState().cut ?? {};
  // The browser has lost the cut, and not its settings.
  await deleteCutProject(id);
  // Deleting the cut removed this setting too, so it is written back to get a browser that
  // remembers the cut but no longer has it.
  writeSetting(`${settingsPrefixes.knownCut}${id}`, hash);
  expect(await prepareWithoutFiles('confirm')).toBe(true);
  // Blank, as the editor stores it on opening. It must not replace the cut whose file couldn't be
  // read.
  await writeEditorCut(
    { id, name: '短片' },
    { project: { metadata: {}, scenes: [] }, media: [], stickers: [] },
  );
  await keepCut(id);
  expect((await openCut(id)).clip).toBe('wave');

  await deleteCutProject(id);
  expect(await prepareWithoutFiles('confirm')).toBe(true);
  // This time there is a clip, so the new cut takes over the project, and the old one moves to a
  // copy instead of being lost.
  await edit(id, 'storm');
  await keepCut(id);
  await deleteCutProject(id);
  expect((await openCut(id)).clip).toBe('storm');
  const copy = readProjectsList().find(({ name }) => name === '短片（另一版剪辑）');
  expect((await openCut(copy?.id ?? '')).clip).toBe('wave');
});

test('a disk that is full when another cut comes leaves the one that is there whole', async () => {
  const id = await openWithCut('wave');
  // Every write to a store fails. The media are written before the project's record, so the old
  // record must still be in place when the error comes.
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await expect(writeEditorCut({ id, name: '短片' }, cutOf('storm'))).rejects.toThrow();
  put.mockRestore();
  expect(await readEditorCut(id)).toMatchObject(cutOf('wave'));
});

test('an edit that could not be stored is not taken for kept, and follows later', async () => {
  const id = await openWithCut('first');
  await edit(id, 'second');
  // The disk refuses the write, yet keepCut is expected to resolve. What counts is that the edit
  // isn't noted as kept, or the older cut in the project would replace it on the next opening.
  disk.failure = 'full';
  await keepCut(id);
  disk.failure = '';
  expect(await saveCurrentProject()).toBe(true);
  expect((await openCut(id)).clip).toBe('second');
  await keepCut(id);
  // Proves that the second keepCut stored the edit, as the editor no longer has it.
  await deleteCutProject(id);
  expect((await openCut(id)).clip).toBe('second');
});

test('an edit that the project could not store is the one that counts, also when the editor opens meanwhile', async () => {
  const id = await openWithCut('first');
  await edit(id, 'second');
  let opening: Promise<boolean> | undefined;
  // Starts opening the editor while the save is still under way and then lets the save fail. The
  // promise is awaited only after keepCut, so that the two overlap.
  vi.spyOn(projectManager, 'saveProjectLocal').mockImplementationOnce(async () => {
    opening = prepareCut();
    throw new DOMException('full', 'QuotaExceededError');
  });
  await keepCut(id);
  expect(await opening).toBe(true);
  expect((await openCut(id)).clip).toBe('second');
});

test('the editor’s copies of media go weeks later, as long as the project has all of them, and come back with the cut', async () => {
  const now = Date.now();
  // Moves only Date.now and resets it after each run, so edits in between carry the real time. The
  // limit is 28 days: 90 days are past it, 7 are not.
  const filesAfter = async (id: string, days: number) => {
    vi.spyOn(Date, 'now').mockReturnValue(now + days * 24 * 60 * 60 * 1000);
    await freeIdleCuts();
    vi.mocked(Date.now).mockRestore();
    return cutFilesOf(id).list();
  };
  const id = await openWithCut('wave');
  const { cut } = useOpenProject.getState();
  expect(await filesAfter(id, 90), 'open').toEqual(['film']);
  handleCloseProject();
  expect(await filesAfter(id, 7), 'used lately').toEqual(['film']);

  await edit(id, 'storm');
  expect(await filesAfter(id, 90), 'an edit that the project doesn’t know').toEqual(['film']);
  // Brings the editor back to the cut that the project has, so that the next checks depend on the
  // file alone.
  await edit(id, 'wave');

  // The path is found by content, because the test doesn't know under which name the project
  // stored the film.
  const path = [...disk.files].find(([, bytes]) => new TextDecoder().decode(bytes) === 'film')?.[0] ?? '';
  disk.files.delete(path);
  expect(await filesAfter(id, 90), 'the project’s file is missing').toEqual(['film']);
  // Three bytes against the editor's four: the file exists, but its size gives it away.
  disk.put(path, 'fil');
  expect(await filesAfter(id, 90), 'the project’s file is cut off').toEqual(['film']);
  disk.put(path, 'film');

  const record = await projectManager.loadProject(id);
  // The same cut, but with no path for the film.
  const withoutFilm = cut && { ...cut, media: {} };
  if (record) await projectManager.saveProject(id, { ...record, cut: withoutFilm });
  expect(await filesAfter(id, 90), 'only the editor has the film').toEqual(['film']);
  if (record) await projectManager.saveProject(id, { ...record, cut });

  const list = readProjectsList();
  // With an empty list no project is found for the directory, and files without a project are left
  // alone.
  indexMirror.persistProjectsIndex([]);
  expect(await filesAfter(id, 90), 'the project is gone').toEqual(['film']);
  indexMirror.persistProjectsIndex(list);

  // Everything is as it was again, so now the copies go. This shows that the conditions above were
  // what held them back.
  expect(await filesAfter(id, 90)).toEqual([]);
  expect(await openCut(id)).toMatchObject({ clip: 'wave', film: 'film' });
});

test('a film whose copy broke off is fetched again, and once when the editor is opened twice meanwhile', async () => {
  const id = await openWithCut('wave');
  // Removes the files but not the records, so the cut itself is still there and only its film has
  // to be fetched.
  await cutFilesOf(id).clear();
  const write = vi.spyOn(FileSystemWritableFileStream.prototype, 'write');
  write.mockRejectedValueOnce(new DOMException('full', 'QuotaExceededError'));
  await expect(prepareCut()).rejects.toThrow('full');
  await Promise.all([prepareCut(), prepareCut()]);
  // One write that failed and one that succeeded: the two simultaneous calls shared a single copy,
  // where separate ones would have made three.
  expect(write).toHaveBeenCalledTimes(2);
  expect((await openCut(id)).film).toBe('film');
});
