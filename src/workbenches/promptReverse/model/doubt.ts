/**
 * Matches what a model writes of its own doubt, "无法可靠判定运镜". Somebody in the film may fail or be unsure as well:
 * "男子无法挣脱绳索", "她不确定地望向门口".
 */
export const doubt =
  /(?:无法|不能|未能|难以)(?:可靠)?(?:判定|判断|确认|确定|识别|辨认|核实|看清|看出|推断)|不确定(?!地)|未确认|未识别|未核实/;
