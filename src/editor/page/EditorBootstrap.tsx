import type { ReactNode } from 'react';
import { EditorSessionGuards } from './EditorSessionGuards';

interface EditorBootstrapProps {
  projectId: string;
  projectName: string;
  children: ReactNode;
}

/** What the editor needs around it before it is shown. */
export function EditorBootstrap({ children }: EditorBootstrapProps) {
  return (
    <>
      <EditorSessionGuards />
      {children}
    </>
  );
}
