# Succeeds when the update carries a valid signature of whoever signed the running program.
$ErrorActionPreference = 'Stop'
$update = Get-AuthenticodeSignature -LiteralPath $env:OSTREL_UPDATE_FILE
$program = Get-AuthenticodeSignature -LiteralPath $env:OSTREL_UPDATE_APP
foreach ($signature in $update, $program) {
  if ($signature.Status -ne 'Valid' -or -not $signature.SignerCertificate) { exit 1 }
}
# Not the certificates themselves, because a publisher renews those.
if ($update.SignerCertificate.Subject -ne $program.SignerCertificate.Subject) { exit 1 }
