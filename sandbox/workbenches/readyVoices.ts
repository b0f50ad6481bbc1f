/** The voices that each of DashScope's models has ready, as its documentation lists them. */

const named = (list: string) =>
  list
    .split(',')
    .map(name => name.trim())
    .filter(Boolean);

const instructed = named(`
  Cherry,Serena,Ethan,Chelsie,Momo,Vivian,Moon,Maia,Kai,Nofish,Bella,Eldric Sage,Mia,Mochi,Bellona,
  Vincent,Bunny,Neil,Elias,Arthur,Nini,Seren,Pip,Stella,
`);

const others = named(`
  Jennifer,Ryan,Katerina,Aiden,Ebona,Bodega,Sonrisa,Alek,Dolce,Sohee,Ono Anna,Lenn,Emilien,Andre,
  Radio Gol,Jada,Dylan,Li,Marcus,Roy,Peter,Sunny,Eric,Rocky,Kiki,
`);

const cosy = named(`
  longanyang,longanhuan,longhuhu_v3,longxiaochun_v3,longxiaoxia_v3,longcheng_v3,longwan_v3,longshu_v3,
  longshuo_v3,longmiao_v3,longsanshu_v3,longanyue_v3,
`);

const voicesOf: Record<string, readonly string[]> = {
  'qwen3-tts-instruct-flash': instructed,
  'cosyvoice-v3-flash': cosy,
  'cosyvoice-v3-plus': ['longanyang', 'longanhuan'],
};

export const readyVoices = (model = ''): readonly string[] => voicesOf[model] ?? [...instructed, ...others];
