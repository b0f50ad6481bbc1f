import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { PanoramaViewer } from './PanoramaViewer';

test('a viewer that is closed before its other mode is there keeps the direction', async () => {
  const source = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=';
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
  (page.getByRole('button', { name: '关闭' }).first().element() as HTMLElement).click();
  expect(openDocument.node('p')?.data).toMatchObject({ panoramaYaw: 90, panoramaMirror: false });
});
