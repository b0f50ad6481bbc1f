/*
 * Opens a project picker when a window event asks for it, and hands the chosen target to
 * confirmTransfer. The event fixes the mode, the nodes and the possible targets for as long as the
 * picker shows. The hook keeps that state and the busy target, the modal draws it, and the target
 * list keeps its own query.
 */
import { FolderSearch } from 'lucide-react';
import { useEffect, useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { onWindowEvent } from '@/common/windowEvents';
import { SearchInput } from '@/kit/controls/SearchInput';
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import { EmptyState } from '@/kit/status/EmptyState';
import { readProjectsList } from '@/projects/lists/projectLists';
import { currentProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { listProjects } from '../../home/listing';
import { confirmTransfer, type PickedNodes, transferVerbs } from './confirmTransfer';
import styles from './projectPicker.module.css';

interface Picker extends PickedNodes {
  open: boolean;
  targets: ProjectListEntry[];
}

function useMoveNodesToProject() {
  const [picker, setPicker] = useState<Picker>({ open: false, mode: 'copy', nodeIds: [], targets: [] });
  const [busyTarget, setBusyTarget] = useState<string>();
  // Mode and nodes stay as they were, so title and count don't change while the dialog closes.
  const closePicker = () => setPicker(shown => ({ ...shown, open: false }));
  useEffect(
    () =>
      onWindowEvent('orvex_open_project_picker', ({ sourceNodeId, mode }) => {
        // A move deletes the nodes here, which a read-only canvas forbids; a copy is still
        // allowed.
        if (!sourceNodeId || (mode === 'move' && isCanvasReadonly())) return;
        const { selectedNodeIds } = openDocument;
        // With a and b selected, a request from a takes both, while one from c takes c alone.
        const nodeIds = selectedNodeIds.includes(sourceNodeId) ? selectedNodeIds : [sourceNodeId];
        // Read once at opening. The open project is left out, as it can't be its own target.
        const targets = readProjectsList().filter(({ id }) => id !== currentProject()?.id);
        setPicker({ open: true, mode, nodeIds, targets });
      }),
    [],
  );
  // A second click must not send the nodes twice.
  function choose(target: ProjectListEntry) {
    if (busyTarget) return;
    setBusyTarget(target.id);
    // The picker closes through closePicker once the transfer has succeeded, but the target stays
    // busy until confirmTransfer settles, its last question and jump included. After a failure the
    // picker is still open, and clearing the target lets the user choose again.
    void confirmTransfer(picker, target, closePicker).finally(() => setBusyTarget(undefined));
  }
  return { picker, closePicker, choose, busyTarget };
}

/** Sends nodes into another project. */
export function ProjectPicker() {
  const { picker, closePicker, choose, busyTarget } = useMoveNodesToProject();
  const verb = transferVerbs[picker.mode];
  return (
    <GlobalModal open={picker.open} onClose={closePicker} title={`${verb}到项目`} width={420}>
      <div className={`cx-column ${styles.picker}`}>
        <p>{`选择目标项目,把 ${picker.nodeIds.length} 个节点${verb}过去。`}</p>
        <Targets
          targets={picker.targets}
          noteOf={({ id, nodeCount }) => (id === busyTarget ? `正在${verb}…` : `${nodeCount} 节点`)}
          onSelect={choose}
        />
      </div>
    </GlobalModal>
  );
}

interface TargetsProps extends Pick<Picker, 'targets'> {
  /**
   * Asked for each row on each render, so the busy target shows its progress in place of its node
   * count.
   */
  noteOf(target: ProjectListEntry): string;
  onSelect(target: ProjectListEntry): void;
}

function Targets({ targets, noteOf, onSelect }: TargetsProps) {
  const [query, setQuery] = useState('');
  // Sorted by last change in descending order. The empty state shows both when there are no
  // targets and when the query matches none.
  const found = listProjects(targets, query, { key: 'modified', dir: 'desc' });
  return (
    <>
      <SearchInput autoFocus value={query} onChange={setQuery} placeholder="搜索项目…" />
      {found.length === 0 ? (
        <EmptyState
          size="sm"
          icon={<FolderSearch />}
          title="没有可选项目"
          hint="新建其它项目后再来搬运节点。"
        />
      ) : (
        <div className={styles.targets}>
          {found.map(target => (
            <button key={target.id} type="button" onClick={() => onSelect(target)}>
              <span className="cx-grow cx-cut" title={target.name}>
                {target.name}
              </span>
              <small className="cx-note">{noteOf(target)}</small>
            </button>
          ))}
        </div>
      )}
    </>
  );
}
