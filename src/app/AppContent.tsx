/*
 * Feeds the home with the user's own and trashed projects and passes the project actions on to it.
 * Creating is the one action with steps of its own here, because a new project is opened right
 * away; the others go through unchanged.
 */
import { useLayoutEffect } from 'react';
import { createLog } from '@/common/log';
import { refreshProjectLists, useOwnProjects } from '@/projects/lists/projectLists';
import type { ProjectActions } from '@/projects/services';
import { ProjectHome } from './home/ProjectHome';

const log = createLog('AppContent');

interface AppContentProps {
  actions: ProjectActions;
  onLogIn: () => void;
}

/** The home with what it can do to the projects. */
export function AppContent({ actions, onLogIn }: AppContentProps) {
  const { projects, trashed } = useOwnProjects();
  // While a project was open, its saves have changed the list without showing it.
  useLayoutEffect(refreshProjectLists, []);
  // Opening needs the id that creating returns, so the two run in order. A null id means that
  // there is nothing to open: the error is logged and the user stays on the home.
  async function createProject(name: string) {
    log.info('点击新建项目');
    const projectId = await actions.handleCreateProject(name);
    log.info('创建结果:', projectId);
    if (projectId === null) return log.error('创建项目失败，无法打开');
    log.info('开始打开项目:', projectId);
    await actions.handleOpenProject(projectId);
    log.info('项目打开完成');
  }
  return (
    <ProjectHome
      projects={projects}
      trashed={trashed}
      onCreateProject={createProject}
      onOpenProject={actions.handleOpenProject}
      onDeleteProject={actions.handleDeleteProject}
      onRenameProject={actions.handleRenameProject}
      onSetProjectCover={actions.handleSetProjectCover}
      onImportProject={actions.handleImportProjectFile}
      onRestoreProject={actions.handleRestoreProject}
      onPurgeProject={actions.handlePurgeProject}
      onEmptyRecycleBin={actions.handleEmptyRecycleBin}
      onLogIn={onLogIn}
    />
  );
}
