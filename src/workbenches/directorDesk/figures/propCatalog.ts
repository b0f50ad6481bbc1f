/** The categories of the models window. The last one holds the user's own models. */
export const propCategories = [
  { id: 'convenience', label: '便利生活', directoryName: '便利生活' },
  { id: 'home', label: '居家生活', directoryName: '生活家居' },
  { id: 'outdoor', label: '户外出行', directoryName: '户外出行' },
  { id: 'tools', label: '工具配件', directoryName: '工具配件' },
  { id: 'my-models', label: '我的模型' },
] as const;

export type PropCategoryId = (typeof propCategories)[number]['id'];

export interface PropCatalogEntry {
  categoryId: PropCategoryId;
  fileName: string;
  id: string;
  name: string;
  url: string;
  thumbUrl?: string;
}

/** The shipped files by category. Scenes store their addresses, so a file keeps its name for good. */
const shipped: Partial<Record<PropCategoryId, Record<string, string>>> = {
  convenience: {
    'vending_machine_low.fbx': '自动售货机',
    'display_cooler_low.fbx': '展示冰柜',
    'store_shelf_low.fbx': '货架',
    'cash_counter_low.fbx': '收银台',
    'shopping_cart_low.fbx': '购物车',
    'carton_low.fbx': '纸箱',
  },
  home: {
    'chair_low.fbx': '椅子',
    'dining_table_low.fbx': '餐桌',
    'sofa_low.fbx': '沙发',
    'bed_low.fbx': '床',
    'floor_lamp_low.fbx': '落地灯',
    'bookcase_low.fbx': '书柜',
  },
  outdoor: {
    'park_bench_low.fbx': '长椅',
    'bicycle_low.fbx': '自行车',
    'car_low.fbx': '轿车',
    'tree_low.fbx': '树',
    'street_lamp_low.fbx': '路灯',
    'tent_low.fbx': '帐篷',
  },
  tools: {
    'step_ladder_low.fbx': '人字梯',
    'toolbox_low.fbx': '工具箱',
    'hammer_low.fbx': '锤子',
    'oil_drum_low.fbx': '油桶',
    'traffic_cone_low.fbx': '路锥',
    'hand_truck_low.fbx': '手推车',
  },
};

const folder = '/libraryAssets/';

/** Whether a model ships with the studio. Such props are measured in metres, as figures are. */
export const isShippedProp = (url: string) => url.startsWith(folder);

/** The props in the order in which they are offered. */
export const buildPropCatalog = (): PropCatalogEntry[] =>
  propCategories.flatMap(category =>
    Object.entries(shipped[category.id] ?? {})
      .map(([fileName, name]) => {
        const place = `${folder}${'directoryName' in category ? category.directoryName : ''}`;
        return {
          categoryId: category.id,
          fileName,
          id: `${category.id}:${fileName}`,
          name,
          url: encodeURI(`${place}/${fileName}`),
          thumbUrl: encodeURI(`${place}/缩略图/${name}.webp`),
        };
      })
      .sort((a, b) => a.name.localeCompare(b.name, 'zh')),
  );
