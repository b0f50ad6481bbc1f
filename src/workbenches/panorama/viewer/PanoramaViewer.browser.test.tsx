/*
 * Checks that a late report from the sphere scene can't spoil the stored direction. The sphere
 * loader is replaced by one whose scene never finishes opening, and its view report is kept for
 * the test to fire by hand. The test switches to the strip, fires that report, closes the viewer
 * and looks at the node.
 */
import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { PanoramaViewer } from './PanoramaViewer';
import type { openSphere } from './sphereScene';

let sphereComes = () => {};
vi.mock('./loadScenes', async importOriginal => ({
  ...(await importOriginal<object>()),
  loadSphere:
    async () =>
    (_: HTMLElement, { view, onViewChange }: Parameters<typeof openSphere>[1]) =>
      new Promise(() => {
        sphereComes = () => onViewChange(view);
      }),
}));

test('a viewer that is switched and closed before its scenes are there keeps the direction', async () => {
  const source = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=';
  // Both sources are set, since the switch to the other mode is disabled without them.
  const data = {
    nodeKind: 'panorama' as const,
    panoramaSource: source,
    wideImageSource: source,
    panoramaYaw: 90,
  };
  useOpenProject.setState({ project: { id: 'project' } as ProjectListEntry });
  onTestFinished(() => useOpenProject.setState({ project: null }));
  installCanvas({ nodes: [node('p', data)] });
  await render(<PanoramaViewer request={{ nodeId: 'p', source }} onClose={() => {}} />);
  const strip = page.getByRole('button', { name: '长图', exact: true }).element() as HTMLElement;
  strip.click();
  await new Promise(requestAnimationFrame);
  // Taken as the strip's radians, these 90 degrees would be stored on closing as 90 * 180 / π,
  // about 5156.6.
  sphereComes();
  (page.getByRole('button', { name: '关闭' }).first().element() as HTMLElement).click();
  // The mirror field isn't in the data above, so it proves that closing wrote to the node at all.
  expect(openDocument.node('p')?.data).toMatchObject({ panoramaYaw: 90, panoramaMirror: false });
});
