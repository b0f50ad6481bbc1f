import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { useIsReadonly } from '@/canvas/model/hooks';
import { Button } from '@/kit/controls/Button';
import { TextArea } from '@/kit/controls/TextArea';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { setStoryText } from '../../editor/projectEdits';
import { type ComicScope, scopeComic } from '../../project/chapters';
import { currentComic } from '../../project/patch';
import type { ComicProject } from '../../records';
import styles from './setup.module.css';
import { addStoryField, keptStories, restoreStory } from './storyField';

const pauseMs = 500;

/** Holds typed text and writes it to the comic in the pauses: each change sums up and saves the whole comic. */
function useStoryDraft(scope: ComicScope) {
  const { nodeId } = useComicWorkbench();
  const storyOf = (comic: ComicProject) => scopeComic(comic, scope).meta.sourceText ?? '';
  const stored = useComic(storyOf);
  const [typed, showTyped] = useState<string>();
  /** The latest text. A rewrite types and leaves the field in one go, before the state has changed. */
  const latest = useRef<string>(undefined);
  function setTyped(text?: string) {
    latest.current = text;
    showTyped(text);
  }
  function commit() {
    const text = latest.current;
    if (text === undefined) return;
    // Text that can't be stored, as another window has the project, stays in the field.
    if (text === storyOf(currentComic(nodeId)) || setStoryText(nodeId, scope, text)) setTyped();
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

/** Brings back stories that rewrites have replaced, also those replaced while the user was elsewhere. */
function KeptStories({ scope, stored }: { scope: ComicScope; stored: string }) {
  const { nodeId } = useComicWorkbench();
  const count = useMemo(() => keptStories(nodeId, scope, stored).length, [nodeId, scope, stored]);
  return (
    count > 0 && (
      <Button
        size="sm"
        variant="ghost"
        title={`换回上一版文字。还留着 ${count} 版，现在这一版也会留下`}
        onClick={() => restoreStory(nodeId, scope)}
      >
        恢复原文
      </Button>
    )
  );
}

interface StoryTextProps {
  scope: ComicScope;
  placeholder: string;
}

/** The text field of a chapter, or of the short story. Give it the scope as its key, so that each scope has its own. */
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
        readOnly={useIsReadonly()}
        value={text}
        onChange={setTyped}
        onBlur={commit}
      />
      <footer>
        <small className="cx-note">{text.length} 字</small>
        <KeptStories scope={scope} stored={stored} />
      </footer>
    </div>
  );
}
