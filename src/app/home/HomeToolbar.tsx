/*
 * Draws the bar above the projects: search, sorting, count, view switch, cloud projects, import
 * and recycle bin. Values come in through props and requests go out through callbacks, so the bar
 * keeps no state. Some wording depends on whether the platform has local files, and the count also
 * on how far the reading of the list has come.
 */
import { ArrowDown, ArrowUp, CloudDownload, FolderInput, LayoutGrid, List, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import { IconButton } from '@/kit/controls/IconButton';
import { SearchInput } from '@/kit/controls/SearchInput';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Select } from '@/kit/overlays/Select';
import { Badge } from '@/kit/status/Badge';
import { platformHost } from '@/platform/platformHost';
import { useListReading } from '@/projects/lists/projectLists';
import type { HomeView } from './homeSettings';
import { type HomeSort, type SortKey, sortRules } from './listing';
import styles from './toolbar.module.css';

/**
 * Derived from sortRules, so a new rule appears in the menu by itself. Object.entries types its
 * keys as plain strings, hence the cast.
 */
const sortOptions = Object.entries(sortRules).map(([key, { label }]) => ({ value: key as SortKey, label }));

/**
 * ViewLabel is declared further down; function declarations are hoisted, so it can already be used
 * when this list is built.
 */
const viewOptions: { value: HomeView; label: ReactNode }[] = [
  { value: 'grid', label: <ViewLabel icon={<LayoutGrid />} text="卡片" /> },
  { value: 'list', label: <ViewLabel icon={<List />} text="列表" /> },
];

function ViewLabel({ icon, text }: { icon: ReactNode; text: string }) {
  return (
    <span className={styles.view}>
      {icon}
      {text}
    </span>
  );
}

interface HomeToolbarProps {
  query: string;
  onQueryChange: (query: string) => void;
  sort: HomeSort;
  /**
   * Receives only the part that changes: the menu sends a key, the arrow a direction. The receiver
   * has to merge it into the current sort.
   */
  onSortChange: (change: Partial<HomeSort>) => void;
  view: HomeView;
  onViewChange: (view: HomeView) => void;
  /** How many projects are listed. */
  count: number;
  /**
   * At 0 the recycle bin button shows no badge.
   */
  trashedCount: number;
  isLoggedIn: boolean;
  isImporting: boolean;
  playIntro: boolean;
  onImport: (file: File) => void;
  onOpenRecycleBin: () => void;
  /** Given while projects can be synced. */
  onOpenCloudProjects?: () => void;
}

export function HomeToolbar(props: HomeToolbarProps) {
  const { query, sort, trashedCount } = props;
  // Arrow, label and title tell the present order, while a click asks for the opposite: with
  // "desc" the arrow points down and the click sends "asc".
  const isFalling = sort.dir === 'desc';
  // With local files, a logged-out user lacks only generation; without them, the note says that
  // new projects need a login too.
  const loggedOutNote = platformHost.capabilities.localFiles
    ? '未登录 · 生成服务不可用（项目本地保存）'
    : '未登录 · 登录后才能新建项目和生成';
  return (
    <div className={styles.toolbar} data-intro={props.playIntro || undefined}>
      <span className={styles.search}>
        <SearchInput value={query} onChange={props.onQueryChange} placeholder="搜索项目…" />
      </span>
      <Select
        aria-label="排序维度"
        value={sort.key}
        options={sortOptions}
        onChange={key => props.onSortChange({ key })}
      />
      <IconButton
        size="lg"
        label={`排序方向：${isFalling ? '降序' : '升序'}`}
        title={isFalling ? '降序（点击改升序）' : '升序（点击改降序）'}
        onClick={() => props.onSortChange({ dir: isFalling ? 'asc' : 'desc' })}
      >
        {isFalling ? <ArrowDown /> : <ArrowUp />}
      </IconButton>
      <div className={styles.right}>
        {!props.isLoggedIn && (
          <span className={styles.note} title={loggedOutNote}>
            {loggedOutNote}
          </span>
        )}
        <CountNote count={props.count} isSearching={query.trim() !== ''} />
        <SegmentedControl
          aria-label="项目视图"
          value={props.view}
          options={viewOptions}
          onChange={props.onViewChange}
        />
        {props.onOpenCloudProjects && (
          <Button
            variant="secondary"
            iconLeft={<CloudDownload />}
            title="云端项目（下载到本机）"
            onClick={props.onOpenCloudProjects}
          >
            云端项目
          </Button>
        )}
        <FileButton
          iconLeft={<FolderInput />}
          loading={props.isImporting}
          title="导入项目（.json / .cvpkg）"
          accept=".json,.cvpkg,application/json,application/zip"
          onChoose={props.onImport}
        >
          导入
        </FileButton>
        <Button
          variant="secondary"
          iconLeft={<Trash2 />}
          title="回收站（删除的项目可在此找回）"
          onClick={props.onOpenRecycleBin}
        >
          回收站
          {trashedCount > 0 && <Badge count={trashedCount} />}
        </Button>
      </div>
    </div>
  );
}

/**
 * The number is worded as matches during a search. The caller trims the query first, so blanks
 * alone don't count as a search.
 */
function CountNote({ count, isSearching }: { count: number; isSearching: boolean }) {
  const { localFiles } = platformHost.capabilities;
  const reading = useListReading();
  // A zero is shown only once the list has been read, because while waiting or after a failure it
  // would pass for having no projects. A count of 3 is shown in any reading state.
  if (count === 0 && reading !== 'read') return null;
  const title = localFiles ? '项目保存在本机' : '项目保存在账号云端，换设备登录可见';
  return (
    <span className={styles.note} title={title}>
      {count} {isSearching ? '个匹配项目' : '个项目'} · {localFiles ? '本地' : '云端'}
    </span>
  );
}
