const LIGHT = ['#6d5bd0', '#2a9d8f', '#e08a2e', '#d1495b', '#3a86c8', '#8a9a3b', '#b15fb0', '#64748b']
const DARK = ['#9d8cf5', '#4fc3b4', '#f0a85a', '#ee7a88', '#6cb2ee', '#b5c45c', '#d68ad4', '#94a3b8']

/** For what charts and diagrams set side by side. */
export const getSeriesColors = (isDark: boolean): string[] => (isDark ? DARK : LIGHT)
