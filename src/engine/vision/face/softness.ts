/** How soft the weakest and the strongest blur of a face are, as shares of its width: the strongest hides who it is. */
const [least, most] = [0.008, 0.13]

export const faceSoftness = (strength: number): number => least * (most / least) ** strength
