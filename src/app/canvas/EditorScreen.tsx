/*
 * Lays out the screen of an open project: title bar, rails, console, canvas, banners and the tabs
 * at the edge. Keys decide what survives a change of project. The console, canvas, banners and
 * picker are mounted anew, while the rails and edge tabs stay.
 */
import { type CSSProperties, Fragment, type ReactNode } from 'react';
import { useAuthState } from '@/account/authState';
import { GenerationConsole } from '@/console/GenerationConsole';
import { railWidth } from '@/console/shell/layout';
import { useCoveredRight } from '@/kit/covers/useCoveredRight';
import { PromptLibraryTab } from '@/market/prompts/PromptLibraryTab';
import type { ProjectListEntry } from '@/storage/projects/records';
import { QelEntrance } from '@/workbenches/agent/sprite/QelEntrance';
import { ChatEdgeTab } from '@/workbenches/chat/panel/ChatEdgeTab';
import { CanvasEditor } from './CanvasEditor';
import { EditorBanners } from './cloud/EditorBanners';
import styles from './editor.module.css';
import { ModalLayer } from './overlays/ModalLayer';
import { ProjectTitleBar } from './ProjectTitleBar';
import { NodeLibrary } from './rails/NodeLibrary';
import { RightRail } from './rails/RightRail';
import { ProjectPicker } from './transfer/ProjectPicker';
import './generation';
import './market';

/** Tells the style sheets what stands at the sides: the rails, and a drawer at the right. */
function EditorFrame({ children }: { children: ReactNode }) {
  // The cast is needed because CSSProperties knows no custom properties. When the covered width
  // changes, only this frame renders again: its children come from the parent as the same
  // elements, so React skips them.
  const sides = {
    '--rail-width': `${railWidth}px`,
    '--covered-right': `${useCoveredRight()}px`,
  } as CSSProperties;
  return (
    <div className={styles.editor} style={sides}>
      {children}
    </div>
  );
}

/** The fox would stand on the pictures beside a drawer. */
function Fox() {
  // With 0 px covered the offset is the rail's width; with a drawer of, say, 320 px it is null.
  return <QelEntrance tabOffset={useCoveredRight() > 0 ? null : railWidth} />;
}

/** The open project. */
export function EditorScreen({ project }: { project: ProjectListEntry }) {
  // Part of the title bar's key, so that a login, logout or change of account drops the bar's
  // dialogs and consent state along with the old account.
  const accountId = useAuthState(state => state.currentUser?.apiId);
  return (
    <EditorFrame>
      <ProjectTitleBar key={`${project.id} ${accountId}`} project={project} />
      <NodeLibrary />
      <Fragment key={project.id}>
        <GenerationConsole />
        <CanvasEditor projectId={project.id} />
        <EditorBanners projectId={project.id} />
        <ProjectPicker />
      </Fragment>
      <RightRail />
      <Fox />
      <ChatEdgeTab tabOffset={railWidth} />
      <PromptLibraryTab tabOffset={railWidth} />
      <ModalLayer />
    </EditorFrame>
  );
}
