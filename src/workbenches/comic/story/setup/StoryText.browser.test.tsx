import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installCanvas } from '@/canvas/model/openHistory';
import { setProjectReadonly } from '@/canvas/model/readonlyState';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { ComicWorkbenchContext } from '../../editor/comicState';
import { setStoryText } from '../../editor/projectEdits';
import { shortStory } from '../../project/chapters';
import { createComicProject } from '../../project/comicProject';
import { currentComic } from '../../project/patch';
import { StoryText } from './StoryText';
import { keepStory, storyNow, typeStory } from './storyField';

test('rewrites can be taken back one by one, also those that came while the story was not on screen', async () => {
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  const comic = createComicProject();
  installCanvas({
    nodes: [
      node('a', { nodeKind: 'comic', comic: { ...comic, meta: { ...comic.meta, sourceText: '原文' } } }),
    ],
  });
  const stored = () => currentComic('a').meta.sourceText;
  for (const rewritten of ['改写', '又改']) {
    keepStory('p', 'a', shortStory, storyNow('a', shortStory));
    expect(typeStory('a', shortStory, rewritten)).toBe(false);
    setStoryText('a', shortStory, rewritten);
  }

  await render(
    <ComicWorkbenchContext value={{ nodeId: 'a', step: 'setup', goTo: () => {} }}>
      <div style={{ display: 'flex', flexDirection: 'column', height: 300 }}>
        <StoryText scope={shortStory} placeholder="" />
      </div>
    </ComicWorkbenchContext>,
  );
  const field = page.getByLabelText('故事内容');
  await expect.element(field).toHaveValue('又改');
  await userEvent.fill(field, '又改，手工改好');
  // Nothing is lost by going back: what was mended by hand comes round again.
  for (const text of ['改写', '原文', '又改，手工改好', '改写', '原文']) {
    await page.getByText('恢复原文').click();
    await expect.element(field).toHaveValue(text);
  }
  await expect.poll(stored).toBe('原文');

  expect(typeStory('a', shortStory, '再改')).toBe(true);
  await expect.poll(stored).toBe('再改');
  (field.element() as HTMLElement).focus();
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(field).toHaveValue('原文');

  // What can't be stored isn't taken.
  setProjectReadonly(true);
  await expect.element(field).toHaveAttribute('readonly');
  setProjectReadonly(false);
  await expect.element(field).not.toHaveAttribute('readonly');
});
