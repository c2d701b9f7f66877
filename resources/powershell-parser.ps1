# Prints the syntax tree of a command as JSON. Runs nothing of it.
param([Parameter(Mandatory = $true)][string]$Command)

$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false

# They lead back up, or say nothing of what the command does.
$skipped = 'Parent', 'Extent', 'ErrorPosition', 'StaticType'

function ConvertFrom-SyntaxTree($value) {
    if ($null -eq $value) { return $null }
    if ($value -is [bool] -or $value -is [string] -or $value -is [int]) { return $value }
    if ($value -is [System.Management.Automation.Language.Ast]) {
        $node = @{ Type = $value.GetType().Name; Text = $value.Extent.Text }
        foreach ($property in $value.GetType().GetProperties()) {
            if ($skipped -contains $property.Name -or $property.GetIndexParameters().Length -gt 0) { continue }
            $node[$property.Name] = ConvertFrom-SyntaxTree $property.GetValue($value, $null)
        }
        return $node
    }
    # The clauses of an "if" are pairs.
    if ($value.GetType().Name -like 'Tuple*') {
        return , @((ConvertFrom-SyntaxTree $value.Item1), (ConvertFrom-SyntaxTree $value.Item2))
    }
    if ($value -is [System.Collections.IEnumerable]) {
        $items = New-Object System.Collections.ArrayList
        foreach ($item in $value) { [void]$items.Add((ConvertFrom-SyntaxTree $item)) }
        return , $items.ToArray()
    }
    return $value.ToString()
}

try {
    $tokens = $null
    $errors = $null
    $ast = [System.Management.Automation.Language.Parser]::ParseInput($Command, [ref]$tokens, [ref]$errors)
    $messages = @($errors | ForEach-Object { @{ Message = $_.Message } })
    $result = @{ success = $true; ast = (ConvertFrom-SyntaxTree $ast); parseErrors = $messages }
}
catch {
    $result = @{ success = $false; error = $_.Exception.Message }
}
ConvertTo-Json $result -Depth 100 -Compress
exit 0
