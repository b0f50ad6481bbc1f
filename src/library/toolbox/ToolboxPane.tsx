import { Boxes } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { ToolboxEditModal } from '@/canvas/view/toolbox/dialogs/ToolboxEditModal';
import { contentOf } from '@/canvas/view/toolbox/records';
import { updateToolbox } from '@/canvas/view/toolbox/saveToolbox';
import {
  filterToolboxes,
  toolboxCoverCandidates,
  toolboxTagList,
  useToolboxList,
} from '@/canvas/view/toolbox/toolboxList';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { SearchInput } from '@/kit/controls/SearchInput';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { EmptyState } from '@/kit/status/EmptyState';
import { type ToolboxRecord, toolboxStore } from '@/storage/collections/toolboxStore';
import { ToolboxCard } from './ToolboxCard';
import styles from './toolbox.module.css';

const noFilter = { text: '', tags: [] as string[] };

async function askToDelete({ id, name }: ToolboxRecord) {
  const message = `删除工具箱「${name}」？已贴到画布上的内容不受影响。`;
  if (!(await confirmDialog({ title: '删除工具箱', message, confirmLabel: '删除' }))) return;
  await toolboxStore.remove(id).catch(error => toast.failure('删除失败', error));
}

/** The saved toolboxes: a click or a drag puts one on the canvas. */
export function ToolboxPane({
  emptyActions,
  onRequestClose,
}: {
  emptyActions: ReactNode;
  onRequestClose(): void;
}) {
  const { ready, available, list } = useToolboxList();
  const [filter, setFilter] = useState(noFilter);
  const [editedId, setEditedId] = useState<string>();
  const allTags = toolboxTagList(list);
  // A tag that no toolbox has any more has no chip to take it back.
  const tags = filter.tags.filter(tag => allTags.includes(tag));
  const found = filterToolboxes(list, { text: filter.text, tags });
  const edited = list.find(({ id }) => id === editedId);

  const toggleTag = (tag: string) =>
    setFilter({ ...filter, tags: tags.includes(tag) ? tags.filter(other => other !== tag) : [...tags, tag] });

  function place(toolboxId: string) {
    sendWindowEvent('toolbox-paste', { toolboxId });
    onRequestClose();
  }

  function content() {
    const icon = <Boxes />;
    if (!available) return <EmptyState icon={icon} title="工具箱不可用" hint="当前环境无法读写本地数据库" />;
    if (!ready) return null;
    if (list.length === 0) {
      return (
        <EmptyState
          icon={icon}
          title="还没有工具箱"
          hint="选中一个组，点工具条上的『添加到工具箱』"
          actions={emptyActions}
        />
      );
    }
    if (found.length === 0) {
      const clear = (
        <Button variant="secondary" size="sm" onClick={() => setFilter(noFilter)}>
          清空搜索
        </Button>
      );
      return <EmptyState icon={icon} title="没有匹配的工具箱" actions={clear} />;
    }
    return (
      <ul className={styles.grid}>
        {found.map(toolbox => (
          <ToolboxCard
            key={toolbox.id}
            toolbox={toolbox}
            onUse={() => place(toolbox.id)}
            onEdit={() => setEditedId(toolbox.id)}
            onDelete={() => askToDelete(toolbox)}
          />
        ))}
      </ul>
    );
  }

  return (
    <div className={styles.pane}>
      <h2>工具箱</h2>
      <SearchInput
        size="sm"
        placeholder="搜索名称、标签"
        value={filter.text}
        onChange={text => setFilter({ ...filter, text })}
      />
      {allTags.length > 0 && (
        <div className="cx-wrap cx-near">
          {allTags.map(tag => (
            <Chip key={tag} selected={tags.includes(tag)} onSelect={() => toggleTag(tag)}>
              {tag}
            </Chip>
          ))}
        </div>
      )}
      {content()}
      {edited && (
        <ToolboxEditModal
          open
          title="编辑工具箱"
          initial={edited}
          coverCandidates={toolboxCoverCandidates(contentOf(edited))}
          defaultCover="keep"
          canvasNodes={openDocument.nodes}
          allTags={allTags}
          onSubmit={(meta, cover) => updateToolbox(edited.id, meta, cover)}
          onClose={() => setEditedId(undefined)}
        />
      )}
    </div>
  );
}
