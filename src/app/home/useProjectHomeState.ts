import { useEffect, useMemo, useRef, useState } from 'react';
import type { AccountUser } from '@/account/records';
import { toast } from '@/kit/dialogs/toast';
import { useNow } from '@/kit/useNow';
import type { ProjectListEntry } from '@/storage/projects/records';
import { type HomeView, homeSettings } from './homeSettings';
import { type HomeSort, listProjects, sortRules, viewOfProject } from './listing';

/** How long a card takes to leave. */
const exitMs = 210;

/** The home enters with a motion once, not each time that the user comes back from a project. */
let hasPlayedIntro = false;

interface ProjectHomeInputs {
  projects: readonly ProjectListEntry[];
  currentUser: AccountUser | undefined;
  onRenameProject(id: string, name: string): void;
  /** Deleting may take a moment, and another tab may keep the project. */
  onDeleteProject(id: string): void | Promise<void>;
}

export function useProjectHomeState(inputs: ProjectHomeInputs) {
  const { projects, currentUser, onRenameProject, onDeleteProject } = inputs;
  const playIntroRef = useRef(!hasPlayedIntro);
  useEffect(() => {
    hasPlayedIntro = true;
  }, []);

  const [homeQuery, setHomeQuery] = useState('');
  const [homeSort, setHomeSort] = useState(homeSettings.readSort);
  const [homeView, setHomeView] = useState(homeSettings.readView);
  const [chosenFold, setChosenFold] = useState(homeSettings.readFolded);
  // Who comes back wants his projects.
  const heroFolded = chosenFold ?? projects.length > 0;
  /** The list is made anew with each epoch; only then its cards enter one after the other. */
  const [entry, setEntry] = useState({ epoch: 0, stagger: playIntroRef.current });
  const replayEntry = () => setEntry(({ epoch }) => ({ epoch: epoch + 1, stagger: true }));

  const [knownUser, setKnownUser] = useState(currentUser);
  if (knownUser !== currentUser) {
    setKnownUser(currentUser);
    if (!knownUser) replayEntry();
  }

  const changeSort = (sort: HomeSort) => {
    homeSettings.writeSort(sort);
    setHomeSort(sort);
    replayEntry();
  };

  const [editingId, setEditingId] = useState<string | null>(null);
  const [leavingId, setLeavingId] = useState<string | null>(null);

  const now = useNow(30_000);
  const homeItems = useMemo(
    () => listProjects(projects, homeQuery, homeSort),
    [projects, homeQuery, homeSort],
  );
  // A project that was saved since the clock's last tick counts from its own time.
  const projectCardVMs = useMemo(() => homeItems.map(item => viewOfProject(item, now)), [homeItems, now]);

  return {
    homeQuery,
    homeSort,
    homeView,
    heroFolded,
    playIntroRef,
    editingId,
    leavingId,
    isHomeEmpty: projects.length === 0 && homeQuery.trim() === '',
    homeItems,
    projectCardVMs,
    gridStagger: entry.stagger,
    gridEpoch: entry.epoch,

    handleHomeQueryChange(query: string) {
      setHomeQuery(query);
      setEntry(({ epoch }) => ({ epoch, stagger: false }));
    },
    handleHomeSortChange({ key = homeSort.key, dir }: Partial<HomeSort>) {
      changeSort({ key, dir: dir ?? sortRules[key].dir });
    },
    handleHomeViewChange(view: HomeView) {
      homeSettings.writeView(view);
      setHomeView(view);
      replayEntry();
    },
    handleToggleHeroFold() {
      homeSettings.writeFolded(!heroFolded);
      setChosenFold(!heroFolded);
    },

    handleRequestRename: setEditingId,
    handleCommitRename(id: string, name: string) {
      setEditingId(null);
      onRenameProject(id, name);
      toast.success('已重命名');
    },
    handleCancelRename: () => setEditingId(null),
    handleRequestDelete(id: string) {
      setLeavingId(id);
      // The project goes also when the user has gone into another one meanwhile.
      setTimeout(async () => {
        await onDeleteProject(id);
        setLeavingId(current => (current === id ? null : current));
      }, exitMs);
    },
  };
}
