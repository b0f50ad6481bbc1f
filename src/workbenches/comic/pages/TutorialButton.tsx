import { GraduationCap } from 'lucide-react';
import { useState } from 'react';
import { TutorialDialog } from '@/account/tutorials/TutorialDialog';
import { outsideDocumentOf } from '@/account/tutorials/tutorials';
import { useFeatureTutorials } from '@/account/tutorials/useFeatureTutorials';
import { markTutorialWatched } from '@/account/tutorials/watched';
import { Button } from '@/kit/controls/Button';
import { openWebLink, webLinkOf } from '@/platform/openLink';
import { useComicConfig } from '../story/config';

/** Leads to the comic's tutorials. There is no button while the site names none. */
export function ComicTutorialButton() {
  const entries = useFeatureTutorials('comic');
  const [isOpen, setOpen] = useState(false);
  const link = webLinkOf(useComicConfig()?.tutorial_url);
  if (entries.length === 0 && !link) return null;

  function open() {
    const [first, another] = entries;
    const outside = first && !another ? outsideDocumentOf(first) : undefined;
    if (first && outside) {
      markTutorialWatched(first.id);
      void openWebLink(outside);
    } else if (first) setOpen(true);
    else if (link) void openWebLink(link);
  }

  return (
    <>
      <Button variant="ghost" size="sm" iconLeft={<GraduationCap />} onClick={open}>
        教程
      </Button>
      <TutorialDialog
        title="一键漫画 · 教程"
        entries={entries}
        open={isOpen}
        onClose={() => setOpen(false)}
      />
    </>
  );
}
