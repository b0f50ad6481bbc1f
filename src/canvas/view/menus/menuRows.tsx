import { Link2, Plus } from 'lucide-react';
import { newNodeSize } from '@/canvas/model/commands/addNodes';
import { placeInView } from '@/canvas/model/placement/placeInView';
import { peekCanvasReadonly, readonlyWarning } from '@/canvas/model/readonlyState';
import type { CanvasNode, Point } from '@/canvas/model/records';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { commandRow } from '../commands/commandRow';
import { type CommandTarget, canRunCommand, findCommand } from '../commands/userCommands';
import { addNode, buildAddNodeItems } from './addNodeItems';
import { addMenuLayout, type MenuLayout, nodeMenuLayout, paneMenuLayout, quickMenuLayout } from './layouts';
import styles from './menus.module.css';
import type { CanvasMenuState, ConnectDropMenuState } from './openMenu';

type Section = MenuItem[];

function joined(sections: Section[]): MenuItem[] {
  return sections
    .filter(rows => rows.length > 0)
    .flatMap((rows, index) => (index > 0 ? [{ key: `line-${index}`, separator: true }, ...rows] : rows));
}

function commandSections(layout: MenuLayout, target: CommandTarget): Section[] {
  return layout.map(ids =>
    ids
      .flatMap(id => findCommand(id) ?? [])
      .filter(command => canRunCommand(command, target))
      .map(command => commandRow(command, target)),
  );
}

function addNodeRows(place: () => Point, sourceIds?: string[]): Section {
  return buildAddNodeItems().map(item => ({
    key: item.key,
    label: item.label,
    icon: <item.icon />,
    disabled: peekCanvasReadonly(),
    onSelect: () => addNode(item, place(), sourceIds),
  }));
}

function paneSections(point: Point): Section[] {
  const children = joined([addNodeRows(() => point), ...commandSections(addMenuLayout, { point })]);
  const [first = [], ...others] = commandSections(paneMenuLayout, { point });
  return [[{ key: 'add-node', label: '新增节点', icon: <Plus />, children }, ...first], ...others];
}

const note = (key: string, label: MenuItem['label']): Section =>
  label ? [{ key, header: true, label }] : [];

function connectSections(drop: ConnectDropMenuState, { x, y }: Point): Section[] {
  const {
    sourceNodeId,
    sourceNodeIds = [sourceNodeId],
    title = '引用该节点生成：',
    anchorId,
    disabledKeys,
    emptyHint,
  } = drop;
  // The new node's inlet lies where the line ended.
  const atLine = { x, y: y - newNodeSize.height / 2 };
  const place = () => (anchorId ? placeInView({ anchorId, block: newNodeSize }) : atLine);
  const rows = addNodeRows(place, sourceNodeIds).map(row =>
    emptyHint || disabledKeys?.includes(row.key) ? { ...row, disabled: true } : row,
  );
  const heading = (
    <span className={styles.heading}>
      <Link2 size={13} aria-hidden />
      {title}
    </span>
  );
  return [note('title', heading), rows, note('empty', emptyHint)];
}

function sectionsOf(menu: CanvasMenuState, node: CanvasNode | undefined): Section[] {
  const { point } = menu;
  if (menu.kind === 'connect') return connectSections(menu.drop, point);
  if (menu.kind === 'quick')
    return [addNodeRows(() => point), ...commandSections(quickMenuLayout, { point })];
  return node ? commandSections(nodeMenuLayout, { node, point }) : paneSections(point);
}

export function menuRows(menu: CanvasMenuState, node: CanvasNode | undefined): MenuItem[] {
  return joined([note('readonly', readonlyWarning()), ...sectionsOf(menu, node)]);
}
