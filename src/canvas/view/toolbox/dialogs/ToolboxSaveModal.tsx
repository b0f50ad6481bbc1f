import { Boxes } from 'lucide-react';
import { useRef, useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { Field } from '@/kit/controls/Field';
import { Tabs } from '@/kit/controls/Tabs';
import { EmptyState } from '@/kit/status/EmptyState';
import { type ToolboxRecord, toolboxStore } from '@/storage/collections/toolboxStore';
import { findGroup } from '../../groups/groupActions';
import { createToolbox, overwriteToolbox } from '../saveToolbox';
import { snapshotGroupForToolbox } from '../snapshotGroup';
import { toolboxCoverCandidates, toolboxTagList, useToolboxList } from '../toolboxList';
import { emptyToolboxMeta, toolboxLimits } from '../toolboxMeta';
import styles from './dialogs.module.css';
import { ImageCard } from './ImageCard';
import { ToolboxDialog } from './ToolboxDialog';
import { type MetaFormHandle, ToolboxMetaForm } from './ToolboxMetaForm';
import { closeSave, toolboxModalStore } from './toolboxModalStore';

const tabs = [
  { value: 'create', label: '创建新工具箱' },
  { value: 'update', label: '更新已有工具箱' },
] as const;

/** Saves a group as a new toolbox, or over one that is there. */
export function ToolboxSaveModal() {
  const groupId = toolboxModalStore(state => state.groupId);
  return groupId && <SaveDialog key={groupId} groupId={groupId} />;
}

function readGroup(groupId: string) {
  const { nodes, connections } = openDocument;
  const { label, toolboxId = '' } = findGroup(groupId)?.data ?? {};
  return {
    canvasNodes: nodes,
    name: label?.trim().slice(0, toolboxLimits.name) || '未命名工具箱',
    linkedId: toolboxStore.get(toolboxId)?.id,
    coverCandidates: toolboxCoverCandidates(
      snapshotGroupForToolbox(groupId, nodes, connections) ?? { nodes: [] },
    ),
  };
}

function SaveDialog({ groupId }: { groupId: string }) {
  const { list } = useToolboxList();
  const [{ name, linkedId, ...covers }] = useState(() => readGroup(groupId));
  const [tab, setTab] = useState<'create' | 'update'>(linkedId ? 'update' : 'create');
  const [selectedId, setSelectedId] = useState(linkedId);
  const [isSaving, setSaving] = useState(false);
  const forms = { create: useRef<MetaFormHandle>(null), update: useRef<MetaFormHandle>(null) };
  const selected = list.find(({ id }) => id === selectedId);
  const shared = {
    ...covers,
    defaultCover: 'first-candidate',
    allTags: toolboxTagList(list),
    isSaving,
    onSavingChange: setSaving,
    onClose: closeSave,
  } as const;

  return (
    <ToolboxDialog
      title="保存到工具箱"
      submitLabel={tab === 'create' ? '保存' : '确认'}
      isSaving={isSaving}
      onSubmit={tab === 'create' || selected ? () => forms[tab].current?.submit() : undefined}
      onClose={closeSave}
    >
      <div className={styles.form}>
        <Tabs value={tab} tabs={tabs} onChange={next => !isSaving && setTab(next)} />
        {/* Both tabs stay mounted, so that a look at the other one loses nothing that was typed. */}
        <div hidden={tab !== 'create'}>
          <ToolboxMetaForm
            {...shared}
            ref={forms.create}
            initial={{ ...emptyToolboxMeta, name }}
            onSubmit={(meta, cover) => createToolbox(groupId, meta, cover)}
          />
        </div>
        <div hidden={tab !== 'update'} className={styles.form}>
          <ToolboxUpdateList
            list={list}
            selectedId={selectedId}
            onSelect={id => !isSaving && setSelectedId(id)}
          />
          {selected && (
            <ToolboxMetaForm
              key={selected.id}
              {...shared}
              ref={forms.update}
              initial={selected}
              onSubmit={(meta, cover) => overwriteToolbox(groupId, selected.id, meta, cover)}
            />
          )}
        </div>
      </div>
    </ToolboxDialog>
  );
}

interface ToolboxUpdateListProps {
  list: readonly ToolboxRecord[];
  selectedId: string | undefined;
  onSelect(id: string): void;
}

function ToolboxUpdateList({ list, selectedId, onSelect }: ToolboxUpdateListProps) {
  if (list.length === 0) {
    return <EmptyState icon={<Boxes />} title="还没有工具箱" hint="请先在「创建新工具箱」中保存" />;
  }
  return (
    <Field label="用当前组的内容覆盖所选工具箱；名称、封面、标签与备注可在下方一并修改。" isGroup>
      <div className={styles.toolboxes}>
        {list.map(({ id, name, coverUrl }) => (
          <ImageCard
            key={id}
            url={coverUrl}
            name={name}
            aria-pressed={id === selectedId}
            onClick={() => onSelect(id)}
          />
        ))}
      </div>
    </Field>
  );
}
