import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { Spinner } from '@/kit/status/Loading';
import { useKeybindingsStore } from '../actions/keybindingsStore';
import { useEditor } from '../core/hooks/useEditor';
import { EditorSessionGuards } from './EditorSessionGuards';
import { type HostProject, openHostProject } from './openHostProject';
import { PageMessage } from './PageMessage';

/** Shows the editor once the studio's project is open in it. */
export function EditorBootstrap({ projectId, projectName, children }: HostProject & { children: ReactNode }) {
  const editor = useEditor();
  const hasProject = useEditor(({ project }) => project.getActiveOrNull() !== null);
  const [outcome, setOutcome] = useState<{ projectId: string; error?: string }>();
  const isLoading = outcome?.projectId !== projectId;

  const open = useEffectEvent((id: string, signal: AbortSignal) =>
    openHostProject(editor, { projectId: id, projectName }, signal),
  );
  useEffect(() => {
    const run = new AbortController();
    void open(projectId, run.signal).then(error => run.signal.aborted || setOutcome({ projectId, error }));
    return () => run.abort();
  }, [projectId]);

  useEffect(() => void useKeybindingsStore.getState().setLoadingProject(isLoading), [isLoading]);

  if (!isLoading && outcome.error) return <PageMessage isFailure>{outcome.error}</PageMessage>;
  if (isLoading || !hasProject)
    return (
      <PageMessage>
        <Spinner size={24} />
        {isLoading ? '正在加载项目…' : '正在退出项目…'}
      </PageMessage>
    );
  return (
    <>
      <EditorSessionGuards />
      {children}
    </>
  );
}
