import { createLog } from '@/common/log';
import { isFilledText } from '@/common/texts';
import { builtInRules, builtInVendors, type ErrorRule } from './errorRules';
import { type DeliveredRule, validateErrorRule } from './validateRule';

const log = createLog('error.rules');

export interface CompiledRule extends ErrorRule {
  pattern: RegExp;
}

/** The translator's data: the rules in matching order, and the names to mask. */
export interface MergedRuleTable {
  rules: readonly CompiledRule[];
  vendors: readonly string[];
}

const maxRules = 200;
const builtInIds: ReadonlySet<string> = new Set(builtInRules.map(({ id }) => id));

function acceptedRules(raws: readonly unknown[]): Map<string, DeliveredRule> {
  const accepted = new Map<string, DeliveredRule>();
  for (const raw of raws) {
    if (accepted.size === maxRules) {
      log.warn(`条数超过 ${maxRules}，截断`);
      break;
    }
    const rule = validateErrorRule(raw, builtInIds);
    if (!rule) continue;
    if (accepted.has(rule.id)) log.warn(`${rule.id}: id 重复，保留首条`);
    else accepted.set(rule.id, rule);
  }
  return accepted;
}

function readDelivery(value: unknown): { rules: Map<string, DeliveredRule>; vendors: string[] } {
  const nothing = { rules: new Map(), vendors: [] };
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return nothing;
  const { version, vendors, rules = [] } = value as { version?: unknown; vendors?: unknown; rules?: unknown };
  if (version !== 1) {
    log.warn(`version ${version} 不认识，整表丢弃`);
    return nothing;
  }
  if (!Array.isArray(rules)) {
    log.warn('rules 不是数组，整表丢弃');
    return nothing;
  }
  const names = Array.isArray(vendors) ? vendors : [];
  return {
    rules: acceptedRules(rules),
    vendors: names.filter(isFilledText),
  };
}

const isDisabled = (rule: DeliveredRule | undefined) =>
  rule !== undefined && 'disabled' in rule && rule.disabled === true;

const compile = (rule: ErrorRule): CompiledRule => ({
  ...rule,
  pattern: new RegExp(rule.match, rule.flags ?? 'i'),
});

/** Delivered rules come first; one with a built-in's id changes that one in its place. */
export function mergeRuleTable(delivered: unknown): MergedRuleTable {
  const { rules, vendors } = readDelivery(delivered);
  const added = [...rules.values()].filter(
    (rule): rule is ErrorRule => !builtInIds.has(rule.id) && !isDisabled(rule),
  );
  const builtIn = builtInRules
    .filter(({ id }) => !isDisabled(rules.get(id)))
    .map((rule): ErrorRule => ({ ...rule, ...rules.get(rule.id) }));
  return {
    rules: [...added, ...builtIn].map(compile),
    vendors: [...new Set([...builtInVendors, ...vendors])],
  };
}
