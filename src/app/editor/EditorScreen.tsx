/*
 * Lays out the editor of one project: title bar, node library, console, canvas, banners, project
 * picker, right rail and overlays, inside a frame that hands its side measures to the styles. The
 * save status comes from the open project's store, the name and id from the entry that is passed
 * in. Importing `./generation` is done for its effect alone: it starts generation when this module
 * loads, not when the screen is mounted.
 */
import { type CSSProperties, Fragment, type ReactNode } from 'react';
import { GenerationConsole } from '@/console/GenerationConsole';
import { focusOffsetOf, leftRailWidth, useConsoleLayout } from '@/console/shell/layout';
import { type SaveStatus, useOpenProject } from '@/projects/open/openProject';
import { projectActions, saveCurrentProject } from '@/projects/services';
import type { ProjectListEntry } from '@/storage/projects/records';
import { TitleBar } from '../titleBar/TitleBar';
import { CanvasEditor } from './CanvasEditor';
import { EditorBanners } from './cloud/EditorBanners';
import styles from './editor.module.css';
import { ModalLayer } from './overlays/ModalLayer';
import { NodeLibrary } from './rails/NodeLibrary';
import { RightRail } from './rails/RightRail';
import { ProjectPicker } from './transfer/ProjectPicker';
import './generation';

const save = () => void saveCurrentProject();

/** Nothing to tell while nothing happens. */
const shownStatus = (status: SaveStatus) => (status === 'idle' ? undefined : status);

/** Tells the style sheets what stands at the sides: the rail, and the prompt when that is docked over the right edge. */
function EditorFrame({ children }: { children: ReactNode }) {
  // The middle of the free area moves by half of what is covered, so the offset is doubled: 180
  // means 360px covered.
  const coveredRight = 2 * useConsoleLayout(focusOffsetOf);
  // The cast is needed because React's style type knows no custom properties.
  const sides = {
    '--rail-width': `${leftRailWidth}px`,
    '--covered-right': `${coveredRight}px`,
  } as CSSProperties;
  return (
    <div className={styles.editor} style={sides}>
      {children}
    </div>
  );
}

/** The open project. */
export function EditorScreen({ project }: { project: ProjectListEntry }) {
  const saveStatus = useOpenProject(state => state.saveStatus);
  // The keyed fragment mounts its children anew for another project, so none of their local state
  // passes over to it. What stands outside the fragment stays mounted.
  return (
    <EditorFrame>
      <TitleBar
        projectName={project.name}
        onRenameProject={name => projectActions.handleRenameProject(project.id, name)}
        saveStatus={shownStatus(saveStatus)}
        onSaveBadgeClick={save}
      />
      <NodeLibrary />
      <Fragment key={project.id}>
        <GenerationConsole />
        <CanvasEditor projectId={project.id} />
        <EditorBanners projectId={project.id} />
        <ProjectPicker />
      </Fragment>
      <RightRail />
      <ModalLayer />
    </EditorFrame>
  );
}
