/*
 * Runs the viewport persistence against a real document store and the browser's localStorage. The
 * steps follow each other without waiting for the write timer, so the first test shows that a
 * change of project itself writes down the move that was still waiting.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { createDocumentStore } from '@/canvas/model/documentStore';
import { settingsPrefixes } from '@/common/settings';
import { readViewport, startViewportPersistence } from './viewportPersistence';

beforeEach(() => localStorage.clear());

const unmoved = { x: 0, y: 0, zoom: 1 };

test('each project opens where it was left, also when another one took its place at once', () => {
  const document = createDocumentStore();
  let projectId: string | undefined;
  const viewports = startViewportPersistence({ document, currentProjectId: () => projectId });
  onTestFinished(viewports.stop);
  function open(id: string | undefined) {
    // The id changes before the viewport does: the change then finds a waiting record of another
    // project and writes it at once.
    projectId = id;
    document.setViewport({ ...unmoved });
    viewports.restore();
  }

  open('a');
  document.setViewport({ x: 5, y: 6, zoom: 2 });
  open('b');
  expect(document.viewport).toEqual(unmoved);
  expect(readViewport('b')).toBeUndefined();
  open('a');
  expect(document.viewport).toEqual({ x: 5, y: 6, zoom: 2 });
  open(undefined);
  expect(readViewport('a')).toEqual({ x: 5, y: 6, zoom: 2 });
});

test('a record that lacks a number counts for nothing', () => {
  // The height is missing, so the whole record is refused, though x, y and zoom are there.
  localStorage.setItem(`${settingsPrefixes.canvasViewport}a`, '{"x":1,"y":2,"zoom":1,"width":800}');
  expect(readViewport('a')).toBeUndefined();
});
