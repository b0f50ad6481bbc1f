import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { createKouboNodeData } from './model/nodeData';
import { readKoubo } from './model/state';
import { followPortraits } from './portraitFiles';

test('a portrait that was taken over as a link becomes the file that its picture becomes', () => {
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  const link = 'https://maker.test/me.png';
  const film = node('film', createKouboNodeData([{ image: link }]));
  installCanvas({ nodes: [node('picture', { image: link }), film] });
  onTestFinished(followPortraits());
  const portrait = () => readKoubo(openDocument.node('film')?.data).materials.portraitImage;
  expect(portrait()).toBe(link);
  openDocument.change({ nodes: [node('picture', { image: 'asset://me.png', sourceUrl: link }), film] });
  expect(portrait()).toBe('asset://me.png');
});
