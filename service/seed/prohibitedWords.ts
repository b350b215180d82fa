/** Masked in every text. Only ever add at the end: pages remember how far they have read. */
export const prohibitedWords = ['刷单兼职', '代开发票', '办理假证', '网络赌博'];
