/*
 * Finds the table entry of a model and the tier that fits a run, and formats the price to show.
 * `computePriceDisplay` tries the model's ids in turn, then `selectPriceTier` weighs each tier by
 * its number of conditions. A tier with a condition that can't be read is skipped and logged once.
 * When no tier wins, the text shows the range of the entry itself.
 */
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { idsOfModel } from '@/models/definitions/modelFamilies';
import { formatPriceRange } from '../formatPrice';
import type { PriceEntry, PriceTable, PriceTier } from './priceTable';

const log = createLog('framePrice');

const matchNames = ['taskType', 'duration', 'resolution', 'quality'] as const;

/** The facts of a run that a tier's conditions may ask about. */
export type PriceMatchParams = Partial<Record<(typeof matchNames)[number], string | number | null>>;

type Test = (value: string | number) => boolean;

const isPlain = (value: unknown) => typeof value === 'string' || typeof value === 'number';
/**
 * Makes 720P equal to 720p, and the number 5 equal to the text "5".
 */
const plain = (value: unknown) => String(value).trim().toLowerCase();

/** A condition is one value, a list of values, or a range `{min, max}`. Nothing for anything else. */
function testOf(condition: unknown): Test | undefined {
  if (isRecord(condition)) {
    // An open side has no limit, so `{min: 6}` takes 6 and all above. An object with neither side
    // is no range, else `{}` would accept every number.
    const { min = -Infinity, max = Infinity } = condition;
    const isRange =
      typeof min === 'number' && typeof max === 'number' && ('min' in condition || 'max' in condition);
    return isRange ? value => Number(value) >= min && Number(value) <= max : undefined;
  }
  const values = [condition].flat();
  // One element that is neither text nor number makes the whole list unreadable, as does an empty
  // list.
  return values.length > 0 && values.every(isPlain)
    ? value => values.map(plain).includes(plain(value))
    : undefined;
}

/**
 * A tier with a problem has to be skipped whole: without the unread condition it would fit more
 * runs than it was meant for.
 */
function ruleProblem({ when }: PriceTier): string | undefined {
  for (const [name, condition] of Object.entries(when)) {
    if (!matchNames.some(known => known === name)) return `未知条件 ${name}`;
    if (!testOf(condition)) return `条件 ${name} 的值无法识别`;
  }
  return undefined;
}

const matches = ({ when }: PriceTier, params: PriceMatchParams) =>
  matchNames.every(name => {
    const value = params[name];
    // A name that the tier doesn't mention passes. A condition on a fact that the run doesn't give
    // fails, since nothing shows that it holds.
    return !(name in when) || (value != null && testOf(when[name])?.(value));
  });

const reported = new Set<string>();

function reportOnce(line: string): void {
  if (!reported.has(line)) log.warn(line);
  reported.add(line);
}

/** The tier that says most about a run, else the one for every run; -1 when none stands out. */
export function selectPriceTier(
  tiers: readonly PriceTier[],
  params: PriceMatchParams,
  modelName = '?',
): number {
  const conditions = tiers.map(({ when }) => Object.keys(when).length);
  // With no conditions in any tier, nothing tells them apart, so none is chosen even though each
  // would fit.
  if (!conditions.some(Boolean)) return -1;
  const weights = tiers.map((tier, index) => {
    const problem = ruleProblem(tier);
    if (problem) reportOnce(`档位规则被跳过(${modelName} tiers[${index}] "${tier.label}"):${problem}`);
    // The weight is the number of conditions met: 2 beats 1, a tier without conditions weighs 0,
    // and -1 marks one that is out.
    return !problem && matches(tier, params) ? (conditions[index] ?? 0) : -1;
  });
  const heaviest = Math.max(...weights);
  // `indexOf` gives equal weights to the earlier tier: weights of -1, 1, 1 choose index 1.
  return heaviest < 0 ? -1 : weights.indexOf(heaviest);
}

export const formatTierPrice = ({ currency, unit }: PriceEntry, tier: PriceTier) =>
  formatPriceRange({ ...tier, currency, unit: tier.unit || unit });

export interface PriceDisplay {
  text: string;
  entry: PriceEntry;
  /** -1 when no tier stands out. */
  matchedTierIndex: number;
}

export function computePriceDisplay(asked: {
  table: PriceTable | undefined;
  modelId: string | undefined;
  /** The model's upstream name, under which the site may list it. */
  altModelId?: string;
  matchParams?: PriceMatchParams;
}): PriceDisplay | undefined {
  const { table, modelId = '', altModelId, matchParams = {} } = asked;
  // The order of the ids decides, not the order of the table; `altModelId` is tried last.
  const entry = [...idsOfModel(modelId), altModelId]
    .map(id => table?.data.find(({ model_name }) => model_name === id))
    .find(Boolean);
  if (!entry) return undefined;
  const matchedTierIndex = selectPriceTier(entry.tiers, matchParams, entry.model_name);
  const tier = entry.tiers[matchedTierIndex];
  return { text: tier ? formatTierPrice(entry, tier) : formatPriceRange(entry), entry, matchedTierIndex };
}
