/** `group_type` of groups whose members are read page by page instead of being synced whole. */
export const SuperGroup = 1;
