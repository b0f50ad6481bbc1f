import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import { TextArea } from '@/kit/controls/TextArea';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { setStoryText } from '../../editor/projectEdits';
import { type ComicScope, scopeComic } from '../../project/chapters';
import styles from './setup.module.css';
import { addStoryField, typeUnseen } from './storyField';

const pauseMs = 500;

/** What is typed reaches the comic in the pauses: all that it holds is summed up and saved with each change. */
function useStoryDraft(scope: ComicScope) {
  const { nodeId } = useComicWorkbench();
  const stored = useComic(comic => scopeComic(comic, scope).meta.sourceText ?? '');
  const [typed, setTyped] = useState<string>();
  function commit() {
    if (typed === undefined) return;
    setTyped(undefined);
    if (typed !== stored) setStoryText(nodeId, scope, typed);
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
  return { text: typed ?? stored, setTyped, commit };
}

interface StoryTextProps {
  scope: ComicScope;
  placeholder: string;
}

/** The text of a chapter, or of the short story. Another scope needs another one: give it the scope as its key. */
export function StoryText({ scope, placeholder }: StoryTextProps) {
  const { nodeId } = useComicWorkbench();
  const { text, setTyped, commit } = useStoryDraft(scope);
  const hold = useCallback(
    (field: HTMLTextAreaElement) => addStoryField(nodeId, scope, field),
    [nodeId, scope],
  );
  useEffect(() => typeUnseen(nodeId, scope), [nodeId, scope]);
  return (
    <div className={styles.story}>
      <TextArea
        ref={hold}
        aria-label="故事内容"
        placeholder={placeholder}
        value={text}
        onChange={setTyped}
        onBlur={commit}
      />
      <small>{text.length} 字</small>
    </div>
  );
}
