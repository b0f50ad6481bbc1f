/*
 * Puts the home screen together from the title bar, hero, toolbar, project grid and dialogs.
 * Projects come in through props, and requests to change them go out through callbacks. Between
 * the two, useProjectHomeState supplies search, sorting, renaming and deletion, and useHomeCloud
 * the sync statuses and a layer of its own. Kept here are only the open dialog and the project
 * whose cover is being picked.
 */
import { FolderSearch } from 'lucide-react';
import { useState } from 'react';
import { useAuthState } from '@/account/authState';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { platformHost } from '@/platform/platformHost';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import type { ProjectListEntry, TrashedProject } from '@/storage/projects/records';
import { useHomeCloud } from './cloud/useHomeCloud';
import { CoverPicker } from './cover/CoverPicker';
import { EmptyHome } from './EmptyHome';
import { HomeHero } from './HomeHero';
import { HomeToolbar } from './HomeToolbar';
import styles from './home.module.css';
import { showImporting, useImporting } from './importing';
import { NewProjectDialog } from './NewProjectDialog';
import { ProjectGrid } from './projects/ProjectGrid';
import { RecycleBinModal } from './recycleBin/RecycleBinModal';
import { TranslatedRunNotice } from './TranslatedRunNotice';
import { HomeTitleBar } from './titleBar/HomeTitleBar';
import { useProjectHomeState } from './useProjectHomeState';

export interface ProjectHomeProps {
  /**
   * The whole list goes to useProjectHomeState; the toolbar counts the resulting homeItems, so its
   * number follows the search.
   */
  projects: readonly ProjectListEntry[];
  trashed: readonly TrashedProject[];
  /** An empty name gives the project a default one. */
  onCreateProject: (name: string) => void;
  onOpenProject: (id: string) => void;
  onDeleteProject: (id: string) => void | Promise<void>;
  onRenameProject: (id: string, name: string) => void;
  onSetProjectCover: (id: string, cover: string) => void;
  /**
   * Must return a promise, because showImporting takes it together with the file.
   */
  onImportProject: (file: File) => Promise<unknown>;
  onRestoreProject: (id: string) => void;
  onPurgeProject: (id: string) => void;
  onEmptyRecycleBin: () => void;
  onLogIn: () => void;
}

/**
 * One value serves both dialogs, so they can't be open together; undefined means neither is.
 */
type Dialog = 'newProject' | 'recycleBin';

/** The first screen: the user's projects. It holds nothing of them itself. */
export function ProjectHome(props: ProjectHomeProps) {
  usePanelTracking('app.home');
  const { projects, trashed, onRenameProject, onDeleteProject } = props;
  const { currentUser } = useAuthState();
  // The last file stands for all: with a.json and b.json in the list, the notice names b.json.
  // Undefined means that none is listed, which also ends the loading state of the import button.
  const importedFile = useImporting(state => state.files.at(-1)?.name);
  // Renaming and deleting reach the props only through this hook. The grid gets the hook's
  // handlers, while opening a project goes straight to its prop.
  const state = useProjectHomeState({ projects, currentUser, onRenameProject, onDeleteProject });
  const cloud = useHomeCloud();
  const [dialog, setDialog] = useState<Dialog>();
  // The id is kept apart from the open flag so that it can outlast closing.
  const [cover, setCover] = useState({ open: false, projectId: '' });
  const closeDialog = () => setDialog(undefined);
  // Only the flag falls; the picker keeps its project id while it closes instead of switching to
  // an empty one.
  const closeCover = () => setCover(({ projectId }) => ({ open: false, projectId }));
  // In the browser edition projects belong to an account.
  const needsLogin = platformHost.kind === 'web' && !currentUser;
  // Hero, empty state and grid share this function, so a logged-out browser user is led to the
  // login from each of them.
  const openNewProject = () => (needsLogin ? props.onLogIn() : setDialog('newProject'));
  // Blanks alone are no search, so they neither bring up the no-match message nor hide the grid's
  // way to a new project.
  const isSearching = state.homeQuery.trim() !== '';
  // Comes from a ref, so changing it causes no render by itself. Hero and toolbar get the same
  // value within one render.
  const playIntro = state.playIntroRef.current;

  // The grid is keyed by gridEpoch, so a new value mounts it afresh and drops its inner state. It
  // gets onNewProject only with the hero folded, no search running and projects present, since the
  // unfolded hero and the empty state have their own buttons for that. Each card's sync status is
  // looked up by project id and is undefined where the map has none. Without cloud support, the
  // toolbar and the grid get no cloud handlers.
  return (
    <div className={styles.home}>
      <HomeTitleBar onLogIn={props.onLogIn} />
      <main className={styles.page}>
        <div className={styles.content}>
          <TranslatedRunNotice />
          <HomeHero
            folded={state.heroFolded}
            playIntro={playIntro}
            onToggleFold={state.handleToggleHeroFold}
            onNewProject={openNewProject}
          />
          <HomeToolbar
            query={state.homeQuery}
            onQueryChange={state.handleHomeQueryChange}
            sort={state.homeSort}
            onSortChange={state.handleHomeSortChange}
            view={state.homeView}
            onViewChange={state.handleHomeViewChange}
            count={state.homeItems.length}
            trashedCount={trashed.length}
            isLoggedIn={currentUser !== undefined}
            isImporting={importedFile !== undefined}
            playIntro={playIntro}
            onImport={file => showImporting(file, props.onImportProject(file))}
            onOpenRecycleBin={() => setDialog('recycleBin')}
            onOpenCloudProjects={cloud.enabled ? cloud.openPanel : undefined}
          />
          {importedFile && (
            <p role="status" className={styles.importing}>
              <Spinner /> 正在导入「{importedFile}」…
            </p>
          )}
          {state.isHomeEmpty && (
            <EmptyHome needsLogin={needsLogin} onLogIn={props.onLogIn} onNewProject={openNewProject} />
          )}
          {isSearching && state.homeItems.length === 0 && (
            <EmptyState
              icon={<FolderSearch />}
              title="没有匹配的项目"
              hint={`没有名称包含「${state.homeQuery.trim()}」的项目`}
              actions={
                <Button variant="secondary" onClick={() => state.handleHomeQueryChange('')}>
                  清空搜索
                </Button>
              }
            />
          )}
          <ProjectGrid
            key={state.gridEpoch}
            projects={state.projectCardVMs.map(view => ({ ...view, sync: cloud.statuses.get(view.id) }))}
            view={state.homeView}
            stagger={state.gridStagger}
            editingId={state.editingId}
            leavingId={state.leavingId}
            cloudMenuId={cloud.menuId}
            onNewProject={isSearching || state.isHomeEmpty || !state.heroFolded ? undefined : openNewProject}
            handlers={{
              onOpen: props.onOpenProject,
              // Sets id and flag in one update, so the picker never opens with the previous
              // project's id.
              onPickCover: projectId => setCover({ open: true, projectId }),
              onRequestRename: state.handleRequestRename,
              onCommitRename: state.handleCommitRename,
              onCancelRename: state.handleCancelRename,
              onRequestDelete: state.handleRequestDelete,
              onOpenCloudMenu: cloud.enabled ? cloud.openMenu : undefined,
            }}
          />
        </div>
      </main>
      <NewProjectDialog
        open={dialog === 'newProject'}
        onClose={closeDialog}
        onCreate={props.onCreateProject}
      />
      <RecycleBinModal
        open={dialog === 'recycleBin'}
        trashed={trashed}
        onClose={closeDialog}
        onRestore={props.onRestoreProject}
        onPurge={props.onPurgeProject}
        onEmpty={props.onEmptyRecycleBin}
      />
      {cloud.layer}
      <CoverPicker
        open={cover.open}
        projectId={cover.projectId}
        onClose={closeCover}
        onPicked={picture => {
          // Closing only schedules an update: cover is still this render's value on the next line,
          // so the picture goes to the project the picker was opened for.
          closeCover();
          props.onSetProjectCover(cover.projectId, picture);
        }}
      />
    </div>
  );
}
