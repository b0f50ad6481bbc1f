import { mkdir, readdir, rmdir, utimes, writeFile } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { callHost } from '@tests/builders/hostChannels';
import { openHostFiles } from '@tests/builders/hostFiles';
import { expect, test, vi } from 'vitest';
import { registerConversationFileHandlers } from './conversationFileHandlers';
import { registerProjectFileHandlers } from './projectFileHandlers';

async function openProjectFiles() {
  const files = await openHostFiles();
  const call = callHost(channels => {
    registerProjectFileHandlers(channels, files.services);
    registerConversationFileHandlers(channels, files.services);
  });
  return { ...files, call };
}

test('projects and their index are written, listed, read and deleted', async () => {
  const { call, root: rootPath, put } = await openProjectFiles();
  const projects = join(rootPath, 'projects');
  expect(await call('listProjectFiles', rootPath)).toEqual({ success: true, projects: [] });

  // The page doesn't wait between two saves; the later one counts, also for a reader right behind it.
  const saves = ['first', 'second'].map(content =>
    call('saveProjectFile', { projectId: 'film', content, rootPath }),
  );
  const read = await call('readProjectFile', { projectId: 'film', rootPath });
  expect(read).toMatchObject({ success: true, data: 'second' });
  const { version } = read as { version: string };
  expect(await saves[1]).toEqual({ success: true, path: join(projects, 'film.json'), version });

  // Another computer may use the same folder.
  const saveOver = (version: string) =>
    call('saveProjectFile', { projectId: 'film', content: 'third', rootPath, version });
  expect(await call('readProjectFile', { projectId: 'film', rootPath, version })).toMatchObject({ data: '' });
  expect(await saveOver(version)).toMatchObject({ success: true });
  for (const unknown of [version, ''])
    expect(await saveOver(unknown)).toMatchObject({ error: 'File changed' });
  await call('saveProjectsIndex', { content: 'index', rootPath });
  await call('saveProjectFile', { projectId: '../../outside', content: '', rootPath });
  const writing = `cut.${hostname().replace(/\W/g, '')}.json.tmp`;
  await put(`root/projects/${writing}`, 'left by an interrupted write');

  const { projects: list } = await call('listProjectFiles', rootPath);
  expect(list).toHaveLength(2);
  expect(await call('readProjectsIndex', rootPath)).toEqual({ success: true, data: 'index' });

  for (const projectId of ['cut', 'never saved', ...list.map(({ id }) => id)]) {
    expect(await call('deleteProjectFile', { projectId, rootPath })).toEqual({ success: true });
  }
  expect(await readdir(projects)).toEqual(['projects.index.json']);
  const gone = await call('readProjectFile', { projectId: 'film', rootPath });
  expect(gone).toEqual({ success: false, error: 'File not found' });
});

test('without a storage root nothing is saved, and nothing is there to list or delete', async () => {
  const { call } = await openProjectFiles();
  const project = { projectId: 'film', content: '', rootPath: ' ' };
  const unset = { success: false, error: '存储路径未设置' };
  expect(await call('saveProjectFile', project)).toEqual(unset);
  expect(await call('readProjectFile', project)).toEqual(unset);
  expect(await call('saveProjectsIndex', project)).toEqual(unset);
  expect(await call('deleteProjectFile', project)).toEqual({ success: true });
  expect(await call('listProjectFiles', '')).toEqual({ success: true, projects: [] });
});

test('a failed write leaves the file as it was, and no temporary one', async () => {
  const { call, root: rootPath } = await openProjectFiles();
  // A folder stands where the file should go.
  await mkdir(join(rootPath, 'projects', 'film.json', 'x'), { recursive: true });
  const answer = await call('saveProjectFile', { projectId: 'film', content: '', rootPath });
  expect(answer).toMatchObject({ success: false, error: expect.any(String) });
  expect(await readdir(join(rootPath, 'projects'))).toEqual(['film.json']);
});

test('conversations are listed with their titles; a damaged one is left out', async () => {
  const { call, paths } = await openProjectFiles();
  const folder = join(paths.userData, 'conversations');
  const save = (conversationId: string, content: object) =>
    call('saveConversationFile', { conversationId, content: JSON.stringify(content) });
  const messages = [{ text: 'nested' }];
  await save('chat-1', { messages, title: '分镜', updatedAt: 3e12, createdAt: 1, assistantId: 'a' });
  await save('chat-2', { messages, assistant: { id: 'b' } });
  await utimes(join(folder, 'chat-2.json'), 1, 1);
  await writeFile(join(folder, 'chat-3.json'), '{"id":"chat-3","title":');

  const { conversations } = await call('getAllConversations');
  const untitled = { title: '未命名对话', updatedAt: 1000, createdAt: expect.any(Number) };
  expect(conversations).toEqual([
    { id: 'chat-1', title: '分镜', updatedAt: 3e12, createdAt: 1, messageCount: 1, assistantId: 'a' },
    { id: 'chat-2', ...untitled, messageCount: 1, assistantId: 'b' },
  ]);

  // As a virus scanner withholds it.
  const withheld = join(folder, 'chat-4.json');
  await mkdir(withheld);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const listing = call('getAllConversations');
  while (vi.getTimerCount() === 0) await new Promise(setImmediate);
  await rmdir(withheld);
  await writeFile(withheld, '{"title":"又来了"}');
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  expect((await listing).conversations).toContainEqual(expect.objectContaining({ title: '又来了' }));

  await call('deleteConversationFile', 'chat-1');
  expect(await call('readConversationFile', 'chat-1')).toMatchObject({ error: 'File not found' });
});
