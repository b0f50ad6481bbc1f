/*
 * Runs the desk's hook against an installed canvas and checks which scene ends up in the node.
 * Both tests share the one `director` store, so each installs its own canvas before it opens the
 * desk. What counts is the text in the node, read back after the desk has closed.
 */
import { node } from '@tests/builders/canvas';
import { deskWith } from '@tests/builders/directorDesk';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { readDirectorScene } from '../document/readScene';
import { provideViewportCapture, type ViewportCaptureShot } from './bindings';
import { director, useDirectorStore } from './director';
import { storedSceneOf } from './storedScene';
import { takeCaptures } from './takeCaptures';
import { useDeskNode } from './useDeskNode';

beforeEach(() => useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry }));

const install = (name: string) =>
  installCanvas({
    nodes: [node('desk', { directorDeskProject: JSON.stringify(deskWith({ name })) })],
  });
const shown = () => useDirectorStore.getState().project.name;
/**
 * Reads the node and not the store, so a change shows here only once its delayed write has been
 * flushed.
 */
const stored = () => readDirectorScene(storedSceneOf(openDocument.node('desk')?.data))?.project;

test('a project that loads anew under the open desk keeps the scene that came with it', async () => {
  install('本机');
  const desk = await renderHook(() => useDeskNode('desk', () => {}));
  director.setSceneName('改了一半');
  install('另一台设备');
  await expect.poll(shown).toBe('另一台设备');
  // Leaves a write waiting, so that closing has something to save. Without it, the last check
  // would only see what `install` put there.
  director.setViewMode('camera');
  await desk.unmount();
  expect(stored()?.name).toBe('另一台设备');
});

test('a picture that is still being stored when the desk closes, or another camera is active, reaches its own', async () => {
  const shots: ((shots: ViewportCaptureShot[]) => void)[] = [];
  onTestFinished(provideViewportCapture(() => new Promise(resolve => shots.push(resolve))));
  const pictures = () => stored()?.cameras[0]?.captures.map(({ dataUrl }) => dataUrl);
  install('本机');
  const open = () => renderHook(() => useDeskNode('desk', () => {}));

  const first = await open();
  // Both requests start while the first desk is open, and neither has resolved when it closes.
  const taken = [takeCaptures({ preset: 'current' }), takeCaptures({ preset: 'current' })];
  await first.unmount();
  shots[0]?.([{ dataUrl: 'asset://closed' } as ViewportCaptureShot]);
  await taken[0];
  expect(pictures()).toEqual(['asset://closed']);

  const second = await open();
  // Makes a new camera active, yet the second picture must join the first one on `cameras[0]`.
  director.addCameraShot();
  shots[1]?.([{ dataUrl: 'asset://reopened' } as ViewportCaptureShot]);
  await taken[1];
  await second.unmount();
  expect(pictures()).toEqual(['asset://closed', 'asset://reopened']);
});
