import { House, Package } from 'lucide-react';
import { Fragment } from 'react';
import { GenerationConsole } from '@/console/GenerationConsole';
import { IconButton } from '@/kit/controls/IconButton';
import { type SaveStatus, useOpenProject } from '@/projects/open/openProject';
import { projectActions, saveCurrentProject } from '@/projects/services';
import type { ProjectListEntry } from '@/storage/projects/records';
import { saveBeforeLeaving } from '../leaving/saveBeforeLeaving';
import { TitleBar } from '../titleBar/TitleBar';
import { CanvasEditor } from './CanvasEditor';
import styles from './editor.module.css';
import { ModalLayer } from './overlays/ModalLayer';
import './generation';

const save = () => void saveCurrentProject();

async function goHome() {
  if (await saveBeforeLeaving('不保存并返回')) projectActions.handleCloseProject();
}

/** Nothing to tell while nothing happens. */
const shownStatus = (status: SaveStatus) => (status === 'idle' ? undefined : status);

/** The open project. */
export function EditorScreen({ project }: { project: ProjectListEntry }) {
  const saveStatus = useOpenProject(state => state.saveStatus);
  return (
    <div className={styles.editor}>
      <TitleBar
        projectName={project.name}
        onRenameProject={name => projectActions.handleRenameProject(project.id, name)}
        saveStatus={shownStatus(saveStatus)}
        onSaveBadgeClick={save}
      />
      <nav className={styles.rail}>
        <IconButton size="lg" label="返回首页" title="返回首页" onClick={goHome}>
          <House />
        </IconButton>
        <IconButton
          size="lg"
          label="导出项目包"
          title="导出项目包"
          onClick={projectActions.handleExportProjectPackage}
        >
          <Package />
        </IconButton>
      </nav>
      <Fragment key={project.id}>
        <GenerationConsole />
        <CanvasEditor projectId={project.id} />
      </Fragment>
      <ModalLayer />
    </div>
  );
}
