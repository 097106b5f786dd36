// Where the session service and the project's web pages are found unless the settings file names others. The
// host "quorvane.example" stands for the one that the project will have.
#pragma once

struct ServiceAddresses {
    static constexpr char LoginServer1[] = "login1.quorvane.example";
    static constexpr char LoginServer2[] = "login2.quorvane.example";
    static constexpr char Relay[] = "relay.quorvane.example"; ///< HTTP relay to the login servers
    static constexpr char Domain[] = "localhost";             ///< XMPP domain of the session service
    static constexpr char ChinaServer1[] = "cn1.quorvane.example";
    static constexpr char ChinaServer2[] = "cn2.quorvane.example";
    static constexpr char WebUrl[] = "https://www.quorvane.example"; ///< web pages and managed sessions
    static constexpr char UpdateUrl[] = "https://www.quorvane.example/releases/latest.xml";
    static constexpr char ManualUrl[] = "https://help.quorvane.example";
    static constexpr char SupportAddress[] = "support@quorvane.example";
};
