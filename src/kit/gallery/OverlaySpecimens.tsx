import { Copy, FolderInput, Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../controls/Button';
import { TextField } from '../controls/TextField';
import { TogglePill } from '../controls/TogglePill';
import { chooseDialog, confirmDialog } from '../dialogs/confirmDialog';
import { GlobalModal } from '../dialogs/GlobalModal';
import { toast } from '../dialogs/toast';
import { DropdownMenu } from '../overlays/DropdownMenu';
import { InfoHintButton } from '../overlays/InfoHintButton';
import type { MenuItem } from '../overlays/MenuList';
import { Modal } from '../overlays/Modal';
import { MoreMenu } from '../overlays/MoreMenu';
import { PointerMenu, usePointerMenu } from '../overlays/PointerMenu';
import { Popover } from '../overlays/Popover';
import type { Placement } from '../overlays/place';
import { Select } from '../overlays/Select';
import { Tooltip } from '../overlays/Tooltip';
import { Specimen } from './Specimen';

const placements: Placement[] = ['top', 'right', 'bottom', 'left'];

const menu: MenuItem[] = [
  { key: 'edit', label: '重命名', icon: <Pencil /> },
  { key: 'copy', label: '复制', icon: <Copy /> },
  {
    key: 'move',
    label: '移动到',
    icon: <FolderInput />,
    children: [
      { key: 'a', label: '短片' },
      { key: 'b', label: '海报' },
    ],
  },
  { key: 'line', separator: true },
  { key: 'title', label: '排序', header: true },
  { key: 'name', label: '按名称', selected: true, keepOpen: true },
  { key: 'time', label: '按时间', selected: false, keepOpen: true },
  { key: 'off', label: '按大小', disabled: true },
  { key: 'line2', separator: true },
  { key: 'remove', label: '删除', icon: <Trash2 />, danger: true },
];

export function OverlaySpecimens() {
  return (
    <>
      <Specimen name="Tooltip">
        {placements.map(placement => (
          <Tooltip key={placement} content={`在 ${placement}`} placement={placement}>
            <Button variant="secondary">{placement}</Button>
          </Tooltip>
        ))}
      </Specimen>
      <Specimen name="Popover">
        {placements.map(placement => (
          <PopoverSpecimen key={placement} placement={placement} />
        ))}
      </Specimen>
      <Specimen name="InfoHintButton">
        <HintSpecimen />
      </Specimen>
      <Specimen name="DropdownMenu">
        <MenuSpecimen />
      </Specimen>
      <Specimen name="MoreMenu">
        <MoreMenu items={menu} />
        <MoreMenu opensOnHover items={menu} />
      </Specimen>
      <Specimen name="PointerMenu">
        <PointerMenuSpecimen />
      </Specimen>
      <Specimen name="Modal, GlobalModal">
        <ModalSpecimen />
        <GlobalModalSpecimen />
      </Specimen>
      <Specimen name="toast">
        <Button variant="secondary" onClick={() => toast.info('已加入队列')}>
          info
        </Button>
        <Button variant="secondary" onClick={() => toast.success('图片已保存')}>
          success
        </Button>
        <Button variant="secondary" onClick={() => toast.warning('余额不多了', { position: 'center' })}>
          warning
        </Button>
        <Button variant="secondary" onClick={() => toast.error('上传失败', { position: 'above-bottombar' })}>
          error
        </Button>
      </Specimen>
      <Specimen name="confirmDialog, chooseDialog">
        <Button
          variant="secondary"
          onClick={async () => {
            const isSure = await confirmDialog({ title: '删除项目', message: '删除后可以在回收站找回。' });
            toast.info(isSure ? '已删除' : '已取消');
          }}
        >
          confirm
        </Button>
        <Button
          variant="secondary"
          onClick={async () => {
            const choice = await chooseDialog({
              title: '云端有更新的版本',
              message: '要保留哪一份？',
              confirmLabel: '用本机的',
              altLabel: '两份都留',
              danger: false,
            });
            toast.info(choice);
          }}
        >
          choose
        </Button>
      </Specimen>
    </>
  );
}

function PopoverSpecimen({ placement }: { placement: Placement }) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button ref={setAnchor} variant="secondary" onClick={() => setOpen(!open)}>
        {placement}
      </Button>
      <Popover open={open} onClose={() => setOpen(false)} anchorEl={anchor} placement={placement}>
        <div className="cx-panel" style={{ width: 220, padding: 16 }}>
          按 Esc 或点击外面关闭
        </div>
      </Popover>
    </>
  );
}

function MenuSpecimen() {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button ref={setAnchor} variant="secondary" onClick={() => setOpen(!open)}>
        项目菜单
      </Button>
      <DropdownMenu items={menu} open={open} onClose={() => setOpen(false)} anchorEl={anchor} />
    </>
  );
}

function ModalSpecimen() {
  const [open, setOpen] = useState(false);
  const [name, setName] = useState('未命名项目');
  const [ratio, setRatio] = useState('16:9');
  return (
    <>
      <Button variant="secondary" onClick={() => setOpen(true)}>
        Modal
      </Button>
      <Modal
        open={open}
        onClose={() => setOpen(false)}
        title="新建项目"
        width={420}
        footer={
          <>
            <Button variant="ghost" onClick={() => setOpen(false)}>
              取消
            </Button>
            <Button onClick={() => confirmDialog({ message: '现在就创建？', danger: false })}>创建</Button>
          </>
        }
      >
        <div className="specimen-states">
          <TextField value={name} onChange={setName} aria-label="名称" />
          <Select
            aria-label="画幅"
            value={ratio}
            onChange={setRatio}
            options={['16:9', '1:1', '9:16'].map(value => ({ value, label: value }))}
          />
        </div>
      </Modal>
    </>
  );
}

function GlobalModalSpecimen() {
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button variant="secondary" onClick={() => setOpen(true)}>
        GlobalModal
      </Button>
      <GlobalModal
        open={open}
        onClose={() => setOpen(false)}
        title="系统设置"
        width={720}
        height={420}
        nav={
          <div className="specimen-states">
            <TogglePill active onClick={() => {}}>
              通用
            </TogglePill>
            <TogglePill active={false} onClick={() => {}}>
              存储
            </TogglePill>
          </div>
        }
        footer={
          <Button variant="secondary" data-gclose>
            完成
          </Button>
        }
      >
        主区域
      </GlobalModal>
    </>
  );
}

function HintSpecimen() {
  const [open, setOpen] = useState(false);
  return (
    <InfoHintButton
      label="抽帧间隔"
      text="间隔越短，分析越细，花的时间也越长。"
      open={open}
      onToggle={() => setOpen(!open)}
      onClose={() => setOpen(false)}
    />
  );
}

function PointerMenuSpecimen() {
  const { open, ...place } = usePointerMenu();
  return (
    <>
      <button type="button" onContextMenu={open}>
        在这里点右键
      </button>
      <PointerMenu {...place} items={menu} />
    </>
  );
}
