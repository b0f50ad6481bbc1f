import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { createKouboNodeData } from './model/nodeData';
import { changedKoubo, kouboFields, readKoubo, withStage } from './model/state';
import { followPortraits } from './portraitFiles';

test('a portrait that was taken over as a link becomes the file that its picture becomes', () => {
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  const link = 'https://maker.test/me.png';
  const film = node('film', createKouboNodeData([{ image: link }]));
  installCanvas({ nodes: [node('picture', { image: link }), film] });
  onTestFinished(followPortraits());
  const portrait = () => readKoubo(openDocument.node('film')?.data).materials.portraitImage;
  expect(portrait()).toBe(link);
  const change = (status: 'running' | 'done') => {
    const before = readKoubo(film.data);
    const changed = changedKoubo(before, { stages: withStage(before.stages, 'avatar', { status }) });
    const picture = node('picture', { image: 'asset://me.png', sourceUrl: link });
    openDocument.change({ nodes: [picture, node('film', { ...film.data, ...kouboFields(changed) })] });
  };
  change('running');
  // What is ordered is known by the link.
  expect(portrait()).toBe(link);
  change('done');
  expect(portrait()).toBe('asset://me.png');
});
