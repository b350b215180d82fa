/** Address of the service's page on which an invitation to an organisation is accepted. */
export function joinOrgURL(apiURL: string, invitation: { orgId: string; uid: string; code: string }): string {
  const pageRoot = apiURL.replace('v1/', '');
  const { orgId, uid, code } = invitation;
  return (
    `${pageRoot}web/join_org.html?org_id=${encodeURIComponent(orgId)}` +
    `&uid=${encodeURIComponent(uid)}&code=${encodeURIComponent(code)}`
  );
}
