import { node } from '@tests/builders/canvas';
import { deskWith } from '@tests/builders/directorDesk';
import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { readDirectorScene } from '../document/readScene';
import { director, useDirectorStore } from './director';
import { storedSceneOf } from './storedScene';
import { useDeskNode } from './useDeskNode';

const install = (name: string) =>
  installCanvas({
    nodes: [node('desk', { directorDeskProject: JSON.stringify(deskWith({ name })) })],
  });
const shown = () => useDirectorStore.getState().project.name;
const stored = () => readDirectorScene(storedSceneOf(openDocument.node('desk')?.data))?.project.name;

test('a project that loads anew under the open desk keeps the scene that came with it', async () => {
  install('本机');
  const desk = await renderHook(() => useDeskNode('desk', () => {}));
  director.setSceneName('改了一半');
  install('另一台设备');
  await expect.poll(shown).toBe('另一台设备');
  director.setViewMode('camera');
  await desk.unmount();
  expect(stored()).toBe('另一台设备');
});
