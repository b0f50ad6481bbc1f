import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { TextArea } from '@/kit/controls/TextArea';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { setStoryText } from '../../editor/projectEdits';
import { type ComicScope, scopeComic } from '../../project/chapters';
import styles from './setup.module.css';
import { addStoryField, typeStory, useKeptStory } from './storyField';

const pauseMs = 500;

/** What is typed reaches the comic in the pauses: all that it holds is summed up and saved with each change. */
function useStoryDraft(scope: ComicScope) {
  const { nodeId } = useComicWorkbench();
  const stored = useComic(comic => scopeComic(comic, scope).meta.sourceText ?? '');
  const [typed, setTyped] = useState<string>();
  function commit() {
    if (typed === undefined) return;
    // What can't be written, as another window has the project, stays in its field.
    if (typed === stored || setStoryText(nodeId, scope, typed)) setTyped(undefined);
  }
  const commitNow = useEffectEvent(commit);
  useEffect(() => {
    if (typed === undefined) return;
    const timer = setTimeout(() => commitNow(), pauseMs);
    return () => clearTimeout(timer);
  }, [typed]);
  useEffect(() => {
    const withdraw = addLeaveGuard({
      save: async () => commitNow(),
      async leave() {
        commitNow();
        return true;
      },
    });
    return () => {
      withdraw();
      commitNow();
    };
  }, []);
  return { text: typed ?? stored, stored, setTyped, commit };
}

/** Brings back what a rewrite has replaced, wherever the user was when it came. */
function KeptStory({ scope }: { scope: ComicScope }) {
  const { nodeId } = useComicWorkbench();
  const { story, forget } = useKeptStory(nodeId, scope);
  return (
    story && (
      <Button size="sm" variant="ghost" onClick={() => typeStory(nodeId, scope, story) && forget()}>
        恢复原文
      </Button>
    )
  );
}

interface StoryTextProps {
  scope: ComicScope;
  placeholder: string;
}

/** The text of a chapter, or of the short story. Another scope needs another one: give it the scope as its key. */
export function StoryText({ scope, placeholder }: StoryTextProps) {
  const { nodeId } = useComicWorkbench();
  const { text, stored, setTyped, commit } = useStoryDraft(scope);
  const hold = useCallback(
    (field: HTMLTextAreaElement) => addStoryField(nodeId, scope, field),
    [nodeId, scope],
  );
  return (
    <div className={styles.story}>
      <TextArea
        ref={hold}
        autoFocus={!text}
        aria-label="故事内容"
        placeholder={placeholder}
        value={text}
        onChange={setTyped}
        onBlur={commit}
      />
      <footer>
        <small>{text.length} 字</small>
        <KeptStory key={stored} scope={scope} />
      </footer>
    </div>
  );
}
