import { BookUp } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { comicToast } from '../../editor/projectEdits';
import { adoptShortStory, shortStory } from '../../project/chapters';
import { patchComic } from '../../project/patch';
import { comicParts, useComicRun } from '../../project/runs';

/** Offers the short story that was there before the novel as its first chapter. */
export function AdoptStory() {
  const { nodeId } = useComicWorkbench();
  const isThere = useComic(comic => adoptShortStory(comic) !== undefined);
  // A plan or a rewrite under way would no longer find the short story.
  const isPlanning = useComicRun(nodeId, comicParts.plan(shortStory)) !== undefined;
  const isRewriting = useComicRun(nodeId, comicParts.rewrite(shortStory)) !== undefined;
  if (!isThere) return null;
  return (
    <Button
      size="sm"
      variant="secondary"
      iconLeft={<BookUp />}
      disabled={isPlanning || isRewriting}
      title="把短篇模式里的故事、分镜和成图移到这里"
      onClick={() => patchComic(nodeId, adoptShortStory) && comicToast('短篇已成为「第 1 章」')}
    >
      短篇作为第 1 章
    </Button>
  );
}
